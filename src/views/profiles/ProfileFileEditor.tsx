/** Editor for a profile's file. Closes with the edited text once the core has validated it. */
import { useAtomValue } from 'jotai';
import { Suspense, useRef } from 'react';
import { onDemand } from '../../common/on-demand.ts';
import { profileFileActionProvider } from '../../actions/profiles/profile-file-action.ts';
import { safeRun } from '../../actions/safe-run.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { showMessage } from '../../navigation/messages.ts';
import { useRoute } from '../../navigation/NavigatorView.tsx';

const EditorPage = onDemand(async () => (await import('../editor/EditorPage.tsx')).EditorPage);

export function ProfileFileEditor({ title, text }: { title: string; text: string }) {
  const texts = useAppLocalizations();
  const route = useRoute();
  const action = useAtomValue(profileFileActionProvider);
  const isChecking = useRef(false);

  const save = async (edited: string) => {
    if (isChecking.current) return;
    isChecking.current = true;
    const problem = await safeRun(() => action.problemOf(edited), { silence: false });
    isChecking.current = false;
    // If validation could not run, continue: the text is validated again before it is stored.
    if (problem) void showMessage(problem);
    else route?.close(edited);
  };
  /** Asks to save only if the text changed. The editor normalizes line breaks, so compare with "\n". */
  const mayLeave = async (edited: string) => {
    if (edited === text.replaceAll(/\r\n?/g, '\n')) return true;
    if (!(await showMessage(texts.hasCacheChange, { title }))) return true;
    void save(edited);
    return false;
  };
  return (
    <Suspense>
      <EditorPage
        title={title}
        content={text}
        languages={['yaml']}
        onSave={(_title, edited) => void save(edited)}
        onPop={(_title, edited) => mayLeave(edited)}
      />
    </Suspense>
  );
}
