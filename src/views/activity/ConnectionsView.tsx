/** The open connections, with buttons to close one or all of them. */
import blockIcon from '@material-design-icons/svg/filled/block.svg?raw';
import sweepIcon from '@material-design-icons/svg/filled/delete_sweep.svg?raw';
import { useAtomValue, useSetAtom } from 'jotai';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { filterTrackerInfos } from '../../models/connections.ts';
import { Connections, connectionsProvider } from '../../providers/polled.ts';
import { IconButton } from '../../widgets/control/Button.tsx';
import { ActivityPage } from './ActivityPage.tsx';
import { TrackerInfoItem } from './TrackerInfoItem.tsx';

/**
 * Passes the connections in the provider's order and doesn't set `isFollowed`, so the page shows
 * the plain list without a follow button. The value is read directly, without the throttling used
 * for requests and logs, so each change of the provider renders the page.
 */
export function ConnectionsView() {
  const connections = useAtomValue(connectionsProvider);
  // `useSetAtom` returns only the setter and subscribes to nothing. `closeAll` takes no arguments
  // and thus isn't limited to the rows left by the search, while `close` gets the id of its own
  // row.
  const [close, closeAll] = [useSetAtom(Connections.close), useSetAtom(Connections.closeAll)];
  const texts = useAppLocalizations();
  return (
    <ActivityPage
      title={texts.connections}
      picture="connection"
      actions={
        <IconButton
          icon={sweepIcon}
          label={`${texts.close}: ${texts.connections}`}
          onPressed={() => void closeAll()}
        />
      }
      items={connections}
      keyOf={({ id }) => id}
      filter={filterTrackerInfos}
    >
      {(info) => (
        <TrackerInfoItem
          info={info}
          detailsTitle={texts.details(texts.connection)}
          trailing={
            <IconButton
              icon={blockIcon}
              label={texts.close}
              isCompact
              onPressed={() => void close(info.id)}
            />
          }
        />
      )}
    </ActivityPage>
  );
}
