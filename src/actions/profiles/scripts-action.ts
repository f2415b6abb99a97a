/** Reads, saves and deletes override scripts, keeping row and source file in sync and names unique. */
import { bridge } from '../../../bridge/client.ts';
import { appPath } from '../../common/app-path.ts';
import { action, Action } from '../../common/atoms.ts';
import { readScript, saveScript } from '../../database/script-text.ts';
import { currentAppLocalizations } from '../../l10n/localizations.ts';
import { newScript, type Script } from '../../models/overwrite.ts';
import { showMessage } from '../../navigation/messages.ts';
import { Scripts, scriptsProvider } from '../../providers/database/scripts.ts';
import { safeRun } from '../safe-run.ts';

const newText = 'const main = (config) => {\n  return config;\n}';

class ScriptsAction extends Action {
  #isSaving = false;

  /** A new script, or one whose file is missing, starts from a no-op template. */
  async read(script: Script | null): Promise<string> {
    return (script && (await readScript(script.id))) ?? newText;
  }

  /** Returns the validation error for a script name, or null if it is valid. */
  nameProblem(script: Script | null, name: string): string | null {
    const texts = currentAppLocalizations();
    if (name === '') return texts.emptyTip(texts.name);
    const isTaken = this.get(scriptsProvider)?.some(({ id, label }) => label === name && id !== script?.id);
    return isTaken ? texts.existsTip(texts.name) : null;
  }

  /** Returns whether it was saved. A second call does nothing while the first is running. */
  async save(script: Script | null, name: string, text: string): Promise<boolean> {
    if (this.#isSaving) return false;
    this.#isSaving = true;
    try {
      return (await safeRun(() => this.#save(script, name, text))) ?? false;
    } finally {
      this.#isSaving = false;
    }
  }

  async #save(script: Script | null, name: string, text: string): Promise<boolean> {
    const problem = this.nameProblem(script, name);
    if (problem) {
      void showMessage(problem);
      return false;
    }
    const saved = await saveScript(script ? { ...script, label: name } : newScript(name), text);
    return (await this.set(Scripts.putScript, saved)) === 'written';
  }

  async delete(id: bigint): Promise<void> {
    const outcome = await this.set(Scripts.deleteScript, id);
    if (outcome === 'written') await bridge.call('file.delete', appPath.script(id));
  }
}

export const scriptsActionProvider = action(ScriptsAction);
