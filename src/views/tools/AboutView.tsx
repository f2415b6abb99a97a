/** Version, contributors, update check and links. Five quick taps on the header enable developer mode. */
import launchIcon from '@material-design-icons/svg/filled/launch.svg?raw';
import { useAtomValue, useSetAtom, useStore } from 'jotai';
import { useRef } from 'react';
import { bridge } from '../../../bridge/client.ts';
import { checkForUpdate, showUpdateDialog } from '../../actions/release.ts';
import { safeRun } from '../../actions/safe-run.ts';
import { packageInfo } from '../../common/build-info.ts';
import { field } from '../../common/field.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { showMessage, showNotifier } from '../../navigation/messages.ts';
import { httpProvider } from '../../providers/http-access.ts';
import { appSettingProvider } from '../../providers/settings.ts';
import { Icon } from '../../widgets/Icon.tsx';
import { ListItem } from '../../widgets/list/ListItem.tsx';
import { ListView, Section } from '../../widgets/list/Section.tsx';
import { CommonScaffold } from '../../widgets/page/CommonScaffold.tsx';
import css from './AboutView.module.css';

/**
 * The names double as React keys in the list below, so they must stay unique.
 */
const contributors = [
  { name: 'Mika', avatar: '/contributors/mika.svg' },
  { name: 'Noor', avatar: '/contributors/noor.svg' },
];

const chatPage = 'https://chat.example.org/lumvane';
const projectPage = 'https://code.example.org/lumvane';
const corePage = 'https://code.example.org/braskmeta';

export function AboutView() {
  const texts = useAppLocalizations();
  const http = useAtomValue(httpProvider);
  const store = useStore();
  // The request and the dialog both run inside safeRun, so a failure in either one is handled
  // there, under the title of the update check.
  const checkUpdate = () =>
    safeRun(async () => showUpdateDialog(store, await checkForUpdate(http), { isUser: true }), {
      title: texts.checkUpdate,
      silence: false,
    });
  return (
    <CommonScaffold title={texts.about}>
      <ListView>
        <Header />
        <p className={css.description}>{texts.desc}</p>
        <Section title={texts.otherContributors} isDivided={false}>
          <ul className={css.contributors}>
            {contributors.map(({ name, avatar }) => (
              <li key={name}>
                <img src={avatar} width={36} height={36} alt="" />
                {name}
              </li>
            ))}
          </ul>
        </Section>
        <Section title={texts.more} isDivided={false}>
          <ListItem title={texts.checkUpdate} onPressed={() => void checkUpdate()} />
          <LinkItem title="Telegram" url={chatPage} />
          <LinkItem title={texts.project} url={projectPage} />
          <LinkItem title={texts.core} url={corePage} />
        </Section>
      </ListView>
    </CommonScaffold>
  );
}

function Header() {
  const texts = useAppLocalizations();
  const setDeveloperMode = useSetAtom(field(appSettingProvider, 'developerMode'));
  // The counter starts over after the fifth tap, so five more quick taps run this again. That only
  // sets the flag to true once more and repeats the notice; nothing here turns the mode off.
  const countTap = useQuickTaps(5, () => {
    setDeveloperMode(true);
    showNotifier(texts.developerModeEnableTip);
  });
  return (
    <div className={css.header} onClick={countTap}>
      <img src="/icon.svg" width={64} height={64} alt="" />
      <div>
        <p className={css.name}>{packageInfo.appName}</p>
        <p className={css.version}>{packageInfo.version}</p>
      </div>
    </div>
  );
}

/**
 * Longest gap between two taps of one series, in milliseconds. A gap of exactly 1000 still counts,
 * because the comparison is strict.
 */
const pause = 1000;

/** Calls `onEnough` after `enough` taps, each within a second of the previous one. */
function useQuickTaps(enough: number, onEnough: () => void) {
  // A ref keeps the series across renders without causing one. Time 0 lies far in the past, so the
  // first tap starts at 1.
  const taps = useRef({ count: 0, time: 0 });
  return () => {
    const time = Date.now();
    // A late tap is not lost: it becomes the first of a new series. Taps at 0, 400 and 1900 ms
    // count 1, 2 and 1.
    const count = time - taps.current.time > pause ? 1 : taps.current.count + 1;
    // The remainder resets the stored count once the goal is reached. With 5, the fifth tap stores
    // 0 while `count` itself is still 5 for the check below, and the next tap counts as 1 again.
    taps.current = { count: count % enough, time };
    if (count === enough) onEnough();
  };
}

function LinkItem({ title, url }: { title: string; url: string }) {
  const texts = useAppLocalizations();
  // The full address is the text of the dialog, so the user sees where the link leads before
  // agreeing. Without a confirmation the host is not asked to open anything.
  const open = async () => {
    const wantsToGo = await showMessage(url, { title: texts.externalLink, confirmText: texts.go });
    if (wantsToGo) await bridge.call('phone.open', url);
  };
  return <ListItem title={title} trailing={<Icon svg={launchIcon} />} onPressed={() => void open()} />;
}
