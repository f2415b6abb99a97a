/** One proxy of a group. Tapping the card selects it; tapping its delay tests it. */
import boltIcon from '@material-design-icons/svg/filled/bolt.svg?raw';
import { useAtomValue, useStore } from 'jotai';
import { memo } from 'react';
import { profilesActionProvider } from '../../actions/profiles/profiles-action.ts';
import { proxiesActionProvider } from '../../actions/proxies-action.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { isComputedSelection, takesPick } from '../../models/picked-proxy.ts';
import type { Group, Proxy } from '../../models/proxies.ts';
import type { ProxyCardType } from '../../models/settings.ts';
import { showNotifier } from '../../navigation/messages.ts';
import {
  delayProvider,
  proxyDescProvider,
  proxyNameProvider,
  selectedProxyNameProvider,
} from '../../providers/proxies.ts';
import { CommonCard, SelectIcon } from '../../widgets/card/CommonCard.tsx';
import { FadeBox } from '../../widgets/FadeBox.tsx';
import { Icon } from '../../widgets/Icon.tsx';
import { ProgressRing } from '../../widgets/status/CommonCircleLoading.tsx';
import { TooltipText } from '../../widgets/TooltipText.tsx';
import css from './ProxyCard.module.css';
import { testDelays } from './test-delays.ts';

/**
 * Draws one proxy as a card with two separate actions: the card picks the proxy for its group, the
 * delay button measures it. Each card reads its selection, pin and delay from atoms, and a pick is
 * written to the profile and passed to the proxies action. Groups with automatic selection know
 * two different proxies, the one in use, which is highlighted, and the one the user pinned, which
 * gets a mark.
 */
interface MemberProps {
  group: Group;
  proxy: Proxy;
}

/**
 * With `memo`, scrolling the list doesn't re-render a card as long as its group, proxy and type
 * are the same objects. Changes of selection and delay still arrive through the atoms.
 */
export const ProxyCard = memo(({ group, proxy, type }: MemberProps & { type: ProxyCardType }) => {
  const isSelected = useAtomValue(selectedProxyNameProvider(group.name)) === proxy.name;
  const pick = usePick(group, proxy);
  return (
    <CommonCard isSelected={isSelected} label={proxy.name} onPressed={pick}>
      <div className={css.card} data-type={type}>
        <div className={css.name}>
          <span>{proxy.name}</span>
        </div>
        <div className={css.details}>
          <div className={css.type}>
            {type === 'expand' ? <ProxyDesc proxy={proxy} /> : <TooltipText>{proxy.type}</TooltipText>}
          </div>
          <ProxyDelay group={group} proxy={proxy} />
        </div>
      </div>
      {isComputedSelection(group.type) && <ProxyComputedMark group={group} proxy={proxy} />}
    </CommonCard>
  );
});

/**
 * Reads the stored pick at the moment of the tap, so the card needs no subscription for it and
 * can't act on an outdated value.
 */
function usePick(group: Group, proxy: Proxy) {
  const store = useStore();
  const texts = useAppLocalizations();
  return () => {
    if (!takesPick(group.type)) return showNotifier(texts.notSelectedTip);
    // A second tap restores automatic selection.
    const isFixed =
      isComputedSelection(group.type) && store.get(proxyNameProvider(group.name)) === proxy.name;
    // In an automatic group with 'a 2' pinned, tapping 'a 2' clears the pin, while tapping 'a 0'
    // moves it there. In a plain selector a second tap just picks the same name again.
    const picked = isFixed ? '' : proxy.name;
    // Both calls must get the same value: the first keeps the pick in the profile, the second
    // applies it.
    store.get(profilesActionProvider).updateCurrentSelectedMap(group.name, picked);
    store.get(proxiesActionProvider).changeProxyDebounce(group.name, picked);
  };
}

/**
 * The key is a new array on each render, so the provider must compare keys by content. The same
 * goes for `delayProvider` below.
 */
const ProxyDesc = ({ proxy: { name, type } }: { proxy: Proxy }) =>
  useAtomValue(proxyDescProvider([name, type]));

/** Marks the proxy that the user has pinned in a group with automatic selection. */
function ProxyComputedMark({ group, proxy }: MemberProps) {
  // Compares with the user's pick, not with the proxy in use as `ProxyCard` does, so mark and
  // highlight can sit on different cards.
  const isFixed = useAtomValue(proxyNameProvider(group.name)) === proxy.name;
  return (
    isFixed && (
      <span className={css.mark}>
        <SelectIcon />
      </span>
    )
  );
}

type DelayState = 'untested' | 'testing' | 'failed' | 'good' | 'slow';

/**
 * The order matters: 0 means a running test and must be caught before the last line, which would
 * call it good. So 599 gives 'good', 600 'slow' and -1 'failed'.
 */
function stateOf(delay: number | null): DelayState {
  if (delay === null) return 'untested';
  if (delay === 0) return 'testing';
  if (delay < 0) return 'failed';
  return delay < 600 ? 'good' : 'slow';
}

function ProxyDelay({ group: { testUrl }, proxy: { name } }: MemberProps) {
  const { delayTest, timeout } = useAppLocalizations();
  const store = useStore();
  const delay = useAtomValue(delayProvider([name, testUrl]));
  const state = stateOf(delay);
  const content = {
    untested: <Icon svg={boltIcon} />,
    testing: <ProgressRing label={delayTest} />,
    failed: timeout,
    good: `${delay} ms`,
    slow: `${delay} ms`,
  };
  // An untested cell shows just an icon and needs a label. In the other states a label would hide
  // the content, such as '599 ms', from screen readers. The button is disabled during a test, so a
  // second one can't be started from here.
  return (
    <button
      type="button"
      className={css.delay}
      data-state={state}
      title={delayTest}
      aria-label={state === 'untested' ? delayTest : undefined}
      disabled={state === 'testing'}
      onClick={() => void testDelays(store, [name], testUrl)}
    >
      <FadeBox id={state} kind="through">
        {content[state]}
      </FadeBox>
    </button>
  );
}
