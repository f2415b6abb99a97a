/** The round button that starts and stops the VPN. */
import shieldIcon from '@material-design-icons/svg/outlined/shield.svg?raw';
import hourglassIcon from '@material-design-icons/svg/round/hourglass_top.svg?raw';
import lockIcon from '@material-design-icons/svg/round/lock.svg?raw';
import pauseIcon from '@material-design-icons/svg/round/pause.svg?raw';
import powerIcon from '@material-design-icons/svg/round/power_settings_new.svg?raw';
import verifiedIcon from '@material-design-icons/svg/round/verified_user.svg?raw';
import { useAtomValue, useStore } from 'jotai';
import { useLayoutEffect, useRef } from 'react';
import { animate, curves } from '../../../theme/motion.ts';
import { Icon } from '../../../widgets/Icon.tsx';
import { XbCenterToast } from '../../widgets/XbCenterToast.tsx';
import { XbConnectAdapter, type XbConnState } from '../core-adapters.ts';
import { measureLatency } from '../nodes/delay-tests.ts';
import { connectBlockProvider } from './connect-gate.ts';
import css from './XbConnectOrb.module.css';

/**
 * The Record type demands a face for every connection state, so a new state fails to compile until
 * it has one. The label is the button's accessible name and also says what a tap does, which the
 * visible title leaves to the subtitle.
 */
const faces: Record<XbConnState, { icon: string; label: string; title: string; subtitle: string }> = {
  booting: { icon: hourglassIcon, label: '准备中', title: '准备中', subtitle: '正在准备服务' },
  disconnected: { icon: powerIcon, label: '未连接，点击连接', title: '未连接', subtitle: '点击连接' },
  connecting: { icon: shieldIcon, label: '连接中', title: '连接中', subtitle: '正在建立加密隧道…' },
  connected: { icon: verifiedIcon, label: '已连接，点击断开', title: '已连接', subtitle: '数据已加密保护' },
  suspended: { icon: pauseIcon, label: '已暂停，点击断开', title: '已暂停', subtitle: '当前 Wi-Fi 已排除' },
};

/** A double tap must not undo itself. */
const tapPause = 800;

interface XbConnectOrbProps {
  isGuest: boolean;
  /** Larger, with the captions below the orb and not inside it. */
  isLarge?: boolean;
}

/**
 * The button is an empty element beside the artwork, which is why it needs aria-label. It is
 * disabled only while booting; a guest can still press it and is then told by the connect gate to
 * sign in.
 */
export function XbConnectOrb({ isGuest, isLarge }: XbConnectOrbProps) {
  const state = useAtomValue(XbConnectAdapter.state);
  const toggle = useToggle();
  const core = usePop(state);
  // Replaces just the title and subtitle, and only while disconnected: a guest whose state is
  // 'connected' still reads the connected face. When the condition is false, spreading false adds
  // nothing. Icon and label come from the face in both cases.
  const guestTexts = { title: '未登录', subtitle: isLarge ? '登录后开启加密保护' : '点击登录' };
  const { icon, label, title, subtitle } = {
    ...faces[state],
    ...(isGuest && state === 'disconnected' && guestTexts),
  };
  const captions = (
    <>
      <span className={css.title}>{title}</span>
      <span className={css.subtitle}>{subtitle}</span>
    </>
  );
  return (
    <div className={css.view} data-state={state} data-large={isLarge || undefined}>
      <div className={css.orb}>
        {state === 'connecting' && <span className={css.sonar} />}
        <svg className={css.progress} viewBox="0 0 100 100" aria-hidden>
          <circle cx="50" cy="50" r="49" pathLength="3" />
        </svg>
        <span ref={core} className={css.core}>
          <Icon svg={icon} />
          {!isLarge && captions}
        </span>
        {isGuest && (
          <span className={css.lock}>
            <Icon svg={lockIcon} />
          </span>
        )}
        <button
          type="button"
          className={css.button}
          aria-label={label}
          disabled={state === 'booting'}
          onClick={toggle}
        />
      </div>
      {isLarge && captions}
    </div>
  );
}

/**
 * Reads the store at the moment of the tap and not through subscriptions, so the handler never
 * acts on a state from an older render. Only 'disconnected' leads to a connect; a tap while
 * connecting, connected or suspended asks for a stop.
 */
function useToggle() {
  const store = useStore();
  // Makes the first tap pass whatever the clock says, as its distance to -Infinity is infinite.
  const lastTap = useRef(-Infinity);
  return async () => {
    // The absolute value matters when the system clock is set back. One hour back gives about
    // -3,600,000, which would count as below 800 and lock the button until the clock caught up; as
    // a distance it passes.
    if (Math.abs(Date.now() - lastTap.current) < tapPause) return;
    lastTap.current = Date.now();
    const isConnect = store.get(XbConnectAdapter.state) === 'disconnected';
    // The gate is asked only for a connect, so a stop goes through whatever the gate would say.
    // The tap time is already noted, so a refused tap also starts the pause.
    const block = isConnect && store.get(connectBlockProvider);
    if (block) return void XbCenterToast.show(block.message, { icon: block.icon });
    // The state is read again after this wait, because the start may have failed or been undone
    // meanwhile; latency is measured only if the connection is really up.
    await store.set(XbConnectAdapter.setStarted, isConnect);
    // Not earlier: until then the core may be down or in the middle of replacing its proxies.
    if (isConnect && store.get(XbConnectAdapter.state) === 'connected') await measureLatency(store);
  };
}

/** Returns the ref of the element that bounces once when the connection comes up. */
function usePop(state: XbConnState) {
  const element = useRef<HTMLSpanElement>(null);
  // Starts with the state of the first render, so an orb that mounts while already connected, as
  // after a change of layout, does not bounce.
  const previous = useRef(state);
  // A layout effect runs before the browser paints, so the new face is not painted once at rest
  // before the bounce begins. Every arrival at 'connected' from another state counts, including
  // one from 'suspended'.
  useLayoutEffect(() => {
    const hasConnected = state === 'connected' && previous.current !== state;
    previous.current = state;
    if (!hasConnected) return;
    const frames = { scale: [0.9, 1.08, 1], offset: [0, 0.45, 1] };
    void animate(element.current!, frames, { duration: 560, easing: curves.easeOut });
  }, [state]);
  return element;
}
