/** Restarts the core and goes on as before, and puts things right when the core has ended by itself. */
import { action, Action } from '../common/atoms.ts';
import { coreController } from '../core/core-controller.ts';
import { service } from '../core/service.ts';
import { currentAppLocalizations } from '../l10n/localizations.ts';
import { showNotifier } from '../navigation/messages.ts';
import { isStartProvider } from '../providers/running.ts';
import { disconnectCore } from './connect/connect-core.ts';
import { setupActionProvider } from './setup-action.ts';

class CoreAction extends Action {
  #restart: Promise<unknown> | null = null;

  /** Starts the core anew. A proxy that ran runs again afterwards. Calls at the same time share one restart. */
  async initCore(): Promise<void> {
    // Both begin at once, so that a start under way is called off before it sees the core go.
    this.#restart ??= Promise.all([disconnectCore(this), this.tryInitCore()]).finally(
      () => (this.#restart = null),
    );
    await this.#restart;
  }

  /** Connects when there is no connection; otherwise nothing happens. */
  async tryInitCore(): Promise<void> {
    if (service.isConnected) return;
    const setup = this.get(setupActionProvider);
    await (this.get(isStartProvider) ? setup.updateStatus(true) : setup.prepareCore());
  }

  /** The core has ended by itself. */
  async crash(reason: string): Promise<void> {
    await this.#lose(currentAppLocalizations().coreCrashed(reason));
  }

  /** When there is doubt whether the core is still there: one that is gone or hangs is replaced. */
  async checkCore(): Promise<void> {
    if (service.isConnected && !(await coreController.getIsInit()))
      await this.#lose(this.get(isStartProvider) ? currentAppLocalizations().coreLost : '');
    await this.tryInitCore();
  }

  /** In the background the proxy stays marked as started, so that coming back starts it again. */
  async #lose(message: string): Promise<void> {
    if (!service.isConnected) return;
    const ended = disconnectCore(this);
    if (globalThis.document?.visibilityState !== 'hidden') {
      showNotifier(message);
      await this.get(setupActionProvider).updateStatus(false);
    }
    await ended;
  }
}

export const coreActionProvider = action(CoreAction);
