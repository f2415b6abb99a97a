/** The requests recently reported by the core. */
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { filterTrackerInfos } from '../../models/connections.ts';
import { requestsProvider } from '../../providers/activity.ts';
import { ActivityPage } from './ActivityPage.tsx';
import { useThrottledValue } from './throttled-value.ts';
import { TrackerInfoItem } from './TrackerInfoItem.tsx';

/**
 * With `isFollowed`, the items must arrive oldest first. The id serves as key, so it must be
 * unique within the list.
 */
export function RequestsView() {
  // Requests can arrive in quick succession. Throttling here also limits how often the page
  // filters the list again.
  const { list } = useThrottledValue(requestsProvider);
  const texts = useAppLocalizations();
  return (
    <ActivityPage
      title={texts.requests}
      picture="data"
      items={list}
      keyOf={({ id }) => id}
      filter={filterTrackerInfos}
      isFollowed
    >
      {(info) => <TrackerInfoItem info={info} detailsTitle={texts.details(texts.request)} />}
    </ActivityPage>
  );
}
