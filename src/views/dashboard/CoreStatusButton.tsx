/** Shows whether the core is connected, and restarts it after confirmation. */
import checkIcon from '@material-design-icons/svg/filled/check.svg?raw';
import restartIcon from '@material-design-icons/svg/filled/restart_alt.svg?raw';
import { useAtomValue } from 'jotai';
import { coreActionProvider } from '../../actions/core-action.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { showMessage } from '../../navigation/messages.ts';
import { coreStatusProvider } from '../../providers/running.ts';
import { useSignalColor } from '../../theme/signal-color.ts';
import { Button, IconButton } from '../../widgets/control/Button.tsx';
import { FadeBox } from '../../widgets/FadeBox.tsx';
import { ProgressRing } from '../../widgets/status/CommonCircleLoading.tsx';
import css from './CoreStatusButton.module.css';

export function CoreStatusButton() {
  const status = useAtomValue(coreStatusProvider);
  const core = useAtomValue(coreActionProvider);
  const texts = useAppLocalizations();
  const green = useSignalColor('green');
  // Works with the status of the render in which the button was pressed. The question is chosen
  // before the dialog opens, so a status change while it is open does not alter the wording.
  const restart = async () => {
    if (status === 'connecting') return;
    const question = status === 'connected' ? texts.forceRestartCoreTip : texts.restartCoreTip;
    // Cancelling gives a falsy answer, and then the core is left alone.
    if (await showMessage(question)) await core.initCore();
  };
  // `void` drops the promise, because the button does not wait for the dialog or the restart.
  const look = { type: 'filled', isCompact: true, onPressed: () => void restart() } as const;
  // The connecting look gets the same handler as the others, but `restart` returns at once in that
  // state. All three elements are created on each render, yet only the one picked by `status` is
  // mounted.
  const looks = {
    connected: <IconButton {...look} icon={checkIcon} label={texts.coreStatus} />,
    connecting: (
      <Button {...look}>
        <ProgressRing />
        {texts.connecting}
      </Button>
    ),
    disconnected: (
      <Button {...look} icon={restartIcon} isDanger>
        {texts.disconnected}
      </Button>
    ),
  };
  return (
    <span className={css.status} title={texts.coreStatus} style={{ '--green': green }}>
      <FadeBox id={status} kind="scale" align="end">
        {looks[status]}
      </FadeBox>
    </span>
  );
}
