/** The override scripts: add, edit, delete. */
import { useAtomValue } from 'jotai';
import { Suspense } from 'react';
import { onDemand } from '../../common/on-demand.ts';
import { safeRun } from '../../actions/safe-run.ts';
import { scriptsActionProvider } from '../../actions/profiles/scripts-action.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import type { Script } from '../../models/overwrite.ts';
import { showMessage } from '../../navigation/messages.ts';
import { useRoute, useShow } from '../../navigation/NavigatorView.tsx';
import { scriptsProvider } from '../../providers/database/scripts.ts';
import { useDialogs } from '../../widgets/dialog/dialogs.tsx';
import { CommonSelectedListItem } from '../../widgets/list/CommonSelectedListItem.tsx';
import { ListView } from '../../widgets/list/Section.tsx';
import { SelectionActions, useSelection } from '../../widgets/list/selection.tsx';
import { CommonScaffold } from '../../widgets/page/CommonScaffold.tsx';
import { NullStatus } from '../../widgets/status/NullStatus.tsx';
import { TooltipText } from '../../widgets/TooltipText.tsx';
import { useApplyWhenClosed } from '../use-apply-when-closed.ts';
import css from './ScriptsView.module.css';

/**
 * Imported dynamically, so the editor's code is requested only when needed. The Suspense in
 * ScriptEditor covers the wait.
 */
const EditorPage = onDemand(async () => (await import('../editor/EditorPage.tsx')).EditorPage);

/**
 * At most one script is selected, and the edit and delete actions work on it; pressing a row only
 * toggles the selection. Editing reads the text first and then opens ScriptEditor as a page of its
 * own.
 */
export function ScriptsView() {
  const texts = useAppLocalizations();
  const show = useShow();
  const route = useRoute();
  const action = useAtomValue(scriptsActionProvider);
  // May be missing while there is no result yet. The page then shows an empty list, not the "no
  // scripts" picture, which requires a length of exactly 0.
  const scripts = useAtomValue(scriptsProvider);
  const selection = useSelection(scripts?.map(({ id }) => id) ?? [], { isSingle: true });
  // Looked up in the current list, so a selected id whose script has gone gives null.
  const selected = scripts?.find(({ id }) => selection.selected.has(id)) ?? null;
  useApplyWhenClosed();

  // Null stands for a new script, and its starting text also comes from the action. An undefined
  // text stops here, whereas an empty one still opens the editor.
  const edit = async (script: Script | null) => {
    const text = await safeRun(() => action.read(script));
    // While the file was being read, the user may have left the page or opened the editor with a second tap.
    if (text === undefined || (route && route.navigator.top !== route)) return;
    await show({ surface: 'page', content: <ScriptEditor script={script} text={text} /> });
  };
  // Does nothing without a selected script, and deletes only after confirmation.
  const remove = async () => {
    if (selected && (await showMessage(texts.deleteTip(texts.script)))) await action.delete(selected.id);
  };
  return (
    <CommonScaffold
      title={texts.script}
      actions={
        <SelectionActions
          selection={selection}
          onAdd={() => void edit(null)}
          onEdit={() => void edit(selected)}
          onDelete={() => void remove()}
        />
      }
    >
      {scripts?.length === 0 ? (
        <NullStatus label={texts.nullTip(texts.script)} picture="script" />
      ) : (
        <ListView>
          <div className={css.rows}>
            {scripts?.map(({ id, label }) => (
              <CommonSelectedListItem
                key={String(id)}
                title={
                  <span className={css.label}>
                    <TooltipText lines={3}>{label}</TooltipText>
                  </span>
                }
                isSelected={selection.selected.has(id)}
                onSelected={() => selection.toggle(id)}
                onPressed={() => selection.toggle(id)}
              />
            ))}
          </div>
        </ListView>
      )}
    </CommonScaffold>
  );
}

/** Creates a new script if `script` is null. */
function ScriptEditor({ script, text }: { script: Script | null; text: string }) {
  const texts = useAppLocalizations();
  const route = useRoute();
  const { ask } = useDialogs();
  const action = useAtomValue(scriptsActionProvider);

  // A title from the editor is used as it is; with an empty one the user is asked for a name. The
  // page closes only if the action reports success, so a cancelled name or a failed save leaves
  // the text in the editor.
  const save = async (title: string, edited: string) => {
    const name = title || (await askName());
    if (name && (await action.save(script, name, edited))) route?.close();
  };
  const askName = () =>
    ask({
      title: texts.save,
      value: '',
      hint: texts.pleaseEnterScriptName,
      // The dialog expects undefined for a valid name, so a null from the action is converted.
      validator: (name) => action.nameProblem(script, name) ?? undefined,
    });
  /** Asks to save only if the text changed. The editor normalizes line breaks, so compare with "\n". */
  const mayLeave = async (title: string, edited: string) => {
    // True lets the page close: either nothing changed or the user declined to save. A file with
    // "a\r\nb" that comes back as "a\nb" counts as unchanged.
    if (edited === text.replaceAll(/\r\n?/g, '\n') || !(await showMessage(texts.saveChanges))) return true;
    // Not awaited, and leaving is refused for now, because save closes the route itself once it
    // succeeds. If it fails, the editor is still open.
    void save(title, edited);
    return false;
  };
  return (
    <Suspense>
      <EditorPage
        title={script?.label ?? ''}
        content={text}
        languages={['javaScript']}
        editableTitle
        allowImport
        onSave={(title, edited) => void save(title, edited)}
        onPop={mayLeave}
      />
    </Suspense>
  );
}
