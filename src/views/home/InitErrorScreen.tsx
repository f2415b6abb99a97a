/** Shown instead of the app when startup fails. It must not depend on anything that startup creates. */
import copyIcon from '@material-design-icons/svg/filled/content_copy.svg?raw';
import warningIcon from '@material-design-icons/svg/filled/warning.svg?raw';
import { useState } from 'react';
import { Theme } from '../../theme/Theme.tsx';
import { CommonFloatingActionButton } from '../../widgets/control/CommonFloatingActionButton.tsx';
import { Icon } from '../../widgets/Icon.tsx';
import css from './InitErrorScreen.module.css';

/**
 * The texts are plain literals and Theme gets nothing but the browser's colour preference, so
 * neither localizations nor stored settings have to exist when this renders.
 */
export function InitErrorScreen({ error }: { error: unknown }) {
  const [isCopied, setCopied] = useState(false);
  // Any value can be thrown in JavaScript. For `throw 'disk full'` the message is "disk full" and
  // the stack is empty.
  const message = error instanceof Error ? error.message : String(error);
  // `stack` is optional on an Error, and the left side is false for other values; `||` turns both
  // cases into an empty string, so "undefined" is never displayed or copied.
  const stack = (error instanceof Error && error.stack) || '';
  const copy = async () => {
    await navigator.clipboard.writeText(`=== ERROR ===\n${message}\n\n=== STACK TRACE ===\n${stack}`);
    // Runs after the awaited write, so the notice appears only once the text is on the clipboard.
    // It is hidden again two seconds later.
    setCopied(true);
    setTimeout(() => setCopied(false), 2000);
  };
  return (
    <Theme dark={matchMedia('(prefers-color-scheme: dark)').matches}>
      <div className={css.screen}>
        <h1 className={css.title}>Init Failed</h1>
        <main className={css.content}>
          <p className={css.warning}>
            <Icon svg={warningIcon} />
            <b>The application encountered a critical error during startup and cannot continue.</b>
          </p>
          <h2>Error Details:</h2>
          <pre className={css.error}>{message}</pre>
          <h2>Stack Trace:</h2>
          <pre>{stack}</pre>
        </main>
        {isCopied ? <output className={css.notice}>Error details copied to clipboard</output> : null}
        <div className={css.copy}>
          <CommonFloatingActionButton icon={copyIcon} label="Copy Details" onPressed={() => void copy()} />
        </div>
      </div>
    </Theme>
  );
}
