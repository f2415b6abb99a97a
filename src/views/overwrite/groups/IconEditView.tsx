/** Picks the icon of a group: a URL field with a preview, and previously used URLs. */
import { useAtomValue } from 'jotai';
import { useEffect, useState } from 'react';
import { overwriteActionProvider } from '../../../actions/profiles/overwrite-action.ts';
import { useAppLocalizations } from '../../../l10n/localizations.ts';
import { useRoute } from '../../../navigation/NavigatorView.tsx';
import { iconImageProvider } from '../../../providers/icon-image.ts';
import { CommonCard } from '../../../widgets/card/CommonCard.tsx';
import { InfoHeader } from '../../../widgets/card/InfoHeader.tsx';
import { CommonTargetIcon } from '../../../widgets/CommonTargetIcon.tsx';
import { DecorationListItem } from '../../../widgets/list/DecorationListItem.tsx';
import { ReorderList } from '../../../widgets/list/ReorderList.tsx';
import { AdaptiveSheetScaffold } from '../../../widgets/page/AdaptiveSheetScaffold.tsx';
import { NullStatus } from '../../../widgets/status/NullStatus.tsx';
import { TooltipText } from '../../../widgets/TooltipText.tsx';
import css from './IconEditView.module.css';

/** Debounce delay in milliseconds. */
const quietTime = 600;

/** Closes with the tapped URL, or with the typed one if the user presses the header's back button. */
export function IconEditView({ icon }: { icon: string }) {
  const texts = useAppLocalizations();
  const route = useRoute();
  // `icon` only seeds the field; a later change of the prop would not replace what the user has
  // typed.
  const [text, setText] = useState(icon);
  // The field follows `text` at once, while the preview and the search for records follow
  // `settled`, so typing does not load an image or run a search for each key.
  const settled = useSettled(text);
  const records = useUsedIcons(settled);
  // The back button closes with `text` and not with `settled`, so a URL typed within the last 600
  // ms is not lost. A cleared field closes with an empty string.
  return (
    <AdaptiveSheetScaffold title={texts.icon} onBack={() => route?.close(text)}>
      <div className={css.page}>
        <div className={css.address}>
          <Preview url={settled} />
          <CommonCard type="filled" radius={20}>
            <input
              className={css.input}
              inputMode="url"
              aria-label={texts.iconUrl}
              placeholder={texts.iconUrl}
              value={text}
              onChange={(event) => setText(event.currentTarget.value)}
            />
          </CommonCard>
        </div>
        {records.length === 0 ? (
          <NullStatus label={texts.noRecords} />
        ) : (
          <>
            <InfoHeader info={{ label: texts.iconRecords }} />
            <div className={css.records}>
              <ReorderList items={records} keyOf={String}>
                {(url) => (
                  <DecorationListItem
                    leading={<CommonTargetIcon src={url} size={28} />}
                    title={<TooltipText>{url}</TooltipText>}
                    onPressed={() => route?.close(url)}
                  />
                )}
              </ReorderList>
            </div>
          </>
        )}
      </div>
    </AdaptiveSheetScaffold>
  );
}

/** Returns `text`, debounced. */
function useSettled(text: string): string {
  // Starts with the current text, so the first render already has a value and does not wait for
  // the delay.
  const [settled, setSettled] = useState(text);
  useEffect(() => {
    const timer = setTimeout(() => setSettled(text), quietTime);
    // Each change cancels the timer before it: typing 'a', 'ab', 'abc' quickly yields only 'abc',
    // 600 ms after the last key. Unmounting cancels it as well.
    return () => clearTimeout(timer);
  }, [text]);
  return settled;
}

/** Returns the previously used URLs that contain `text`, most recent first. */
function useUsedIcons(text: string): readonly string[] {
  const action = useAtomValue(overwriteActionProvider);
  const [urls, setUrls] = useState<readonly string[]>([]);
  useEffect(() => {
    // Searches may finish out of order. The cleanup clears this flag when the text changes or the
    // component unmounts, so a late answer for an older text cannot replace newer results. Until
    // an answer arrives, the previous URLs stay in place.
    let isWanted = true;
    void action.usedIcons(text).then((found) => isWanted && setUrls(found));
    return () => void (isWanted = false);
  }, [action, text]);
  return urls;
}

/** Expands once the image has loaded. The last image stays rendered while the preview collapses. */
function Preview({ url }: { url: string }) {
  const imageUrl = useAtomValue(iconImageProvider(url));
  // Holds the URL that failed rather than a flag, so a different image gets its own chance without
  // any reset.
  const [broken, setBroken] = useState<string | null>(null);
  const [last, setLast] = useState(imageUrl);
  // Setting state while rendering makes React render again before it goes on to the children. The
  // comparison with `last` is what stops this from repeating forever, and a null `imageUrl` leaves
  // the last image in place.
  if (imageUrl && imageUrl !== last) setLast(imageUrl);
  // If image A was shown and the URL no longer yields one, `last` is still A while this becomes
  // false, so the box collapses with A inside it.
  const isShown = imageUrl !== null && imageUrl !== broken;
  // `undefined` leaves the attribute out. React would write false as the text "false", and a
  // selector that tests for the attribute's presence would still match.
  return (
    <div className={css.preview} data-shown={isShown || undefined}>
      {last && <img src={last} alt="" onError={() => setBroken(last)} />}
    </div>
  );
}
