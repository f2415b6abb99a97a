/** Tests the delays of a whole group. The floating button is hidden during the test. */
import pingIcon from '@material-design-icons/svg/filled/network_ping.svg?raw';
import { useStore } from 'jotai';
import { useState } from 'react';
import type { Access } from '../../common/atoms.ts';
import { batch } from '../../common/collections.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import type { Group } from '../../models/proxies.ts';
import { shownGroupProvider, SortNum } from '../../providers/proxies-view.ts';
import { CommonFloatingActionButton } from '../../widgets/control/CommonFloatingActionButton.tsx';
import css from './DelayTestButton.module.css';
import { testDelays } from './test-delays.ts';

/** Tests 100 proxies at a time, then re-sorts the groups. */
async function delayTest(access: Access, group: Group | null): Promise<void> {
  try {
    for (const proxies of batch(group?.all ?? []))
      await testDelays(access, proxies.map(({ name }) => name), group!.testUrl); // prettier-ignore
  } finally {
    access.set(SortNum.add);
  }
}

/** `test` does nothing while a previous test is in flight. */
export function useDelayTest() {
  const store = useStore();
  const [isTesting, setTesting] = useState(false);
  const test = async (group: Group | null) => {
    if (isTesting) return;
    setTesting(true);
    await delayTest(store, group).finally(() => setTesting(false));
  };
  return { isTesting, test };
}

/** Tests the group whose tab is open. */
export function DelayTestButton() {
  const texts = useAppLocalizations();
  const store = useStore();
  const { isTesting, test } = useDelayTest();
  return (
    <div className={css.button} inert={isTesting}>
      <CommonFloatingActionButton
        icon={pingIcon}
        label={texts.delayTest}
        onPressed={() => void test(store.get(shownGroupProvider))}
      />
    </div>
  );
}
