/** Tools for testing: messages, log lines, a core crash, clearing data, pruning files. */
import { useStore } from 'jotai';
import { crashCore } from '../../actions/crash-core.ts';
import { safeRun } from '../../actions/safe-run.ts';
import { storeActionProvider } from '../../actions/store-action.ts';
import { isPre } from '../../common/build-info.ts';
import { field } from '../../common/field.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { Log } from '../../models/log.ts';
import { showMessage, showNotifier } from '../../navigation/messages.ts';
import { Logs } from '../../providers/activity.ts';
import { appSettingProvider } from '../../providers/settings.ts';
import { CommonCard } from '../../widgets/card/CommonCard.tsx';
import { ListItem } from '../../widgets/list/ListItem.tsx';
import { ListHeader, ListView } from '../../widgets/list/Section.tsx';
import { SwitchSetting } from '../../widgets/list/setting-rows.tsx';
import { CommonScaffold } from '../../widgets/page/CommonScaffold.tsx';
import css from './DeveloperView.module.css';

/**
 * Every tool here acts at once on the running app. The switch at the top writes the same
 * `developerMode` field that decides whether the tools page lists this view.
 */
export function DeveloperView() {
  const texts = useAppLocalizations();
  const store = useStore();
  // Stores 1000 entries in a single `set` call, passing them as separate arguments. The payloads
  // start with [0] to [999], so order and gaps can be seen in the log list.
  const addLogs = () =>
    store.set(Logs.add, ...Array.from({ length: 1000 }, (_, n) => Log({ payload: `[${n}]${randomText()}` })));
  // Waits for the confirmation first and does nothing if it is declined. The button for it is
  // rendered only when `isPre` is true.
  const crash = async () => {
    if (await showMessage(texts.confirmForceCrashCore)) await crashCore();
  };
  const clear = async () => {
    if (!(await showMessage(texts.confirmClearAllData))) return;
    // Show errors, so that the user does not believe that all data is gone when some remains.
    await safeRun(() => store.get(storeActionProvider).clearData(), {
      title: texts.clearData,
      silence: false,
    });
  };
  // Runs without a confirmation, unlike `clear`.
  const prune = () => store.get(storeActionProvider).shakingStore();
  return (
    <CommonScaffold title={texts.developerMode}>
      <ListView>
        <div className={css.page}>
          <CommonCard type="filled" radius={18}>
            <SwitchSetting field={field(appSettingProvider, 'developerMode')} title={texts.developerMode} />
          </CommonCard>
          <ListHeader title={texts.options} />
          <div className={css.tools}>
            <Tool title={texts.messageTest} onPressed={() => showNotifier(texts.messageTestTip)} />
            <Tool title={texts.logsTest} onPressed={addLogs} />
            {isPre && <Tool title={texts.crashTest} onPressed={() => void crash()} />}
            <Tool title={texts.clearData} onPressed={() => void clear()} />
            <Tool title={texts.pruneCache} onPressed={() => void prune()} />
          </div>
        </div>
      </ListView>
    </CommonScaffold>
  );
}

/**
 * Spreads its props straight into `ListItem`, so their names must stay the same as the ones
 * `ListItem` takes.
 */
function Tool(row: { title: string; onPressed: () => void }) {
  return (
    <CommonCard type="filled" radius={4}>
      <ListItem {...row} />
    </CommonCard>
  );
}

const letters = 'abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789';
/**
 * Gives an integer from 0 to `count - 1`, because `Math.random()` stays below 1. That keeps the
 * index into `letters` in range.
 */
const random = (count: number) => Math.floor(Math.random() * count);

/** Returns 20 to 200 characters, about half ASCII and half CJK. */
function randomText(): string {
  // The second branch covers U+4E00 to U+9FA5 (0x4e00 + 20901). These all fit in one UTF-16 unit,
  // so no surrogate pairs arise.
  const character = () =>
    random(2) === 0 ? letters[random(letters.length)]! : String.fromCharCode(0x4e00 + random(20_902));
  // `random(181)` gives 0 to 180, hence 20 to 200 characters.
  return Array.from({ length: 20 + random(181) }, character).join('');
}
