/** The reader: one document in a sandboxed frame, with its progress bar, timeout and error view. */
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { bridge } from '../../../../bridge/client.ts';
import { useNavigator } from '../../../navigation/NavigatorView.tsx';
import { ProgressBar } from '../../../widgets/status/CommonCircleLoading.tsx';
import { XbButton } from '../../widgets/XbButton.tsx';
import { XbErrorRetry } from '../../widgets/XbEmptyState.tsx';
import { serveReader, type ReaderContent } from './reader-bridge.ts';
import css from './TutorialWebView.module.css';

/** Give it a new key for new content. `pageUrl` is the tutorial's page on the panel's web site. */
export function TutorialWebView({ pageUrl, ...content }: ReaderContent & { pageUrl: string }) {
  const [error, setError] = useState<string | null>(null);
  if (error === null) return <ReaderFrame {...content} onFailed={setError} />;
  return <ReaderError message={error} pageUrl={pageUrl} onRetry={() => setError(null)} />;
}

export function ReaderError(props: { message: string; pageUrl: string; onRetry: () => void }) {
  return (
    <div className={css.error}>
      <XbErrorRetry message={props.message} onRetry={props.onRetry} />
      <XbButton type="text" onPressed={() => void bridge.call('phone.open', props.pageUrl).catch(() => {})}>
        在浏览器中查看
      </XbButton>
    </div>
  );
}

const loadTimeout = 20_000;
/** The reader's first message may arrive just after the frame's load event. */
const greetingTimeout = 2000;

function ReaderFrame({ onFailed, ...content }: ReaderContent & { onFailed: (message: string) => void }) {
  const frame = useRef<HTMLIFrameElement>(null);
  const navigator = useNavigator();
  const [stage, setStage] = useState<'loading' | 'loaded' | 'sent' | 'ready'>('loading');
  const serve = useEffectEvent(() =>
    serveReader(frame.current!, {
      ...content,
      onSent: () => setStage((now) => (now === 'ready' ? now : 'sent')),
      onReady: () => setStage('ready'),
      onBack: () => navigator.outermost.back(),
    }),
  );
  useLayoutEffect(() => serve(), []);
  useTimeout(stage !== 'ready', loadTimeout, () => onFailed('教程阅读器加载超时，请重试。'));
  // A frame has no error event: it loads an error page, which stays silent.
  useTimeout(stage === 'loaded', greetingTimeout, () => onFailed('教程加载失败，请重试。'));
  return (
    <div className={css.reader}>
      {stage !== 'ready' && (
        <div className={css.progress}>
          <ProgressBar label="加载中" />
        </div>
      )}
      <iframe
        ref={frame}
        title="教程内容"
        src="/reader.html"
        sandbox="allow-scripts"
        // Links are caught by the document's script, which comes last.
        inert={stage !== 'ready'}
        onLoad={() => setStage((now) => (now === 'loading' ? 'loaded' : now))}
      />
    </div>
  );
}

function useTimeout(isRunning: boolean, delay: number, onExpired: () => void): void {
  const expire = useEffectEvent(onExpired);
  useEffect(() => {
    if (!isRunning) return;
    const timer = setTimeout(expire, delay);
    return () => clearTimeout(timer);
  }, [isRunning, delay]);
}
