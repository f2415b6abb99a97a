/** The four geo databases: size, age, URL and update button. */
import editIcon from '@material-design-icons/svg/filled/edit.svg?raw';
import syncIcon from '@material-design-icons/svg/filled/sync.svg?raw';
import { useAtomValue } from 'jotai';
import { useEffect, useState } from 'react';
import { fromMilliseconds } from '../../../values/time.ts';
import { resourcesActionProvider } from '../../actions/resources-action.ts';
import { field } from '../../common/field.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { relativeTimeText } from '../../l10n/relative-time.ts';
import { GeoXUrl } from '../../models/core-settings.ts';
import { geoItems, type GeoItem } from '../../models/geo-data.ts';
import { trafficText } from '../../models/traffic.ts';
import { patchBraskConfigProvider } from '../../providers/settings.ts';
import { CommonChip } from '../../widgets/control/CommonChip.tsx';
import { useDialogs } from '../../widgets/dialog/dialogs.tsx';
import { Icon } from '../../widgets/Icon.tsx';
import { ListItem } from '../../widgets/list/ListItem.tsx';
import { ListView, Section } from '../../widgets/list/Section.tsx';
import { CommonScaffold } from '../../widgets/page/CommonScaffold.tsx';
import { ProgressRing } from '../../widgets/status/CommonCircleLoading.tsx';
import css from './ResourcesView.module.css';

export function ResourcesView() {
  const texts = useAppLocalizations();
  return (
    <CommonScaffold title={texts.resources}>
      <ListView>
        <Section>
          {geoItems.map((item) => (
            <GeoDataListItem key={item.key} item={item} />
          ))}
        </Section>
      </ListView>
    </CommonScaffold>
  );
}

/**
 * Shared by the rows, each of which picks its own URL by the item's key.
 */
const urls = field(patchBraskConfigProvider, 'geoXUrl');

/**
 * The updating state belongs to the row, so one database can be updated while the others keep
 * their buttons. The URL comes from the settings and changes on screen as soon as they do.
 */
function GeoDataListItem({ item }: { item: GeoItem }) {
  const texts = useAppLocalizations();
  const { ask } = useDialogs();
  const action = useAtomValue(resourcesActionProvider);
  const url = useAtomValue(field(urls, item.key));
  const [isUpdating, setUpdating] = useState(false);

  // The dialog's reset value is the default URL for this item, taken from a freshly built GeoXUrl.
  // Only an empty text is rejected here; the form of the URL is not checked.
  const edit = async () => {
    const edited = await ask({
      title: item.label,
      hint: 'URL',
      value: url,
      resetValue: GeoXUrl()[item.key],
      validator: (text) => (text ? undefined : texts.emptyTip('URL')),
    });
    // Undefined means the dialog was cancelled. An unchanged URL is skipped as well, so the action
    // runs only for a real change.
    if (edited !== undefined && edited !== url) await action.changeGeoUrl(item, edited);
  };
  // While the flag is set, a progress ring takes the place of the sync button, which prevents a
  // second start. Clearing it also makes FileLine read the file again.
  const update = async () => {
    setUpdating(true);
    await action.updateGeoData(item);
    setUpdating(false);
  };
  return (
    <ListItem
      title={item.label}
      subtitle={
        <span className={css.details}>
          <FileLine item={item} isUpdating={isUpdating} />
          <span className={css.url}>{url}</span>
          <span className={css.buttons}>
            <CommonChip
              label={texts.edit}
              avatar={<Icon svg={editIcon} size={18} />}
              onPressed={() => void edit()}
            />
            {isUpdating ? (
              <ProgressRing />
            ) : (
              <CommonChip
                label={texts.sync}
                avatar={<Icon svg={syncIcon} size={18} />}
                onPressed={() => void update()}
              />
            )}
          </span>
        </span>
      }
    />
  );
}

/** Size and age of the file; an empty line if the file is missing. */
function FileLine({ item, isUpdating }: { item: GeoItem; isUpdating: boolean }) {
  const texts = useAppLocalizations();
  const action = useAtomValue(resourcesActionProvider);
  const [text, setText] = useState('');
  // The effect never reads isUpdating, but needs it as a dependency: when an update ends, the flag
  // changes and the new size and age are fetched. The age is worked out at that moment and does
  // not advance by itself.
  useEffect(() => {
    let isWanted = true;
    void action.geoFile(item).then((file) => {
      // Reads may finish out of order. If the item or the flag changed meanwhile, or the row is
      // gone, the late answer is dropped so it cannot replace a newer one.
      if (!isWanted) return;
      const age = file && relativeTimeText(fromMilliseconds(file.modified), texts);
      setText(file ? `${trafficText(file.size)}  ·  ${age}` : '');
    });
    // The void operator makes the cleanup return undefined instead of the assigned false.
    return () => void (isWanted = false);
  }, [action, item, isUpdating, texts]);
  return <span className={css.file}>{text}</span>;
}
