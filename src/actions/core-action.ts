/** Restarts the core, and recovers when it has crashed or hung. */
import { action, Action } from '../common/atoms.ts';
import { coreController } from '../core/core-controller.ts';
import { service } from '../core/service.ts';
import { currentAppLocalizations } from '../l10n/localizations.ts';
import { showNotifier } from '../navigation/messages.ts';
import { isListeningProvider, isStartProvider } from '../providers/running.ts';
import { disconnectCore } from './connect/connect-core.ts';
import { setupActionProvider } from './setup-action.ts';

class CoreAction extends Action {
  #restart: Promise<unknown> | null = null;

  /** Restarts the core, and the proxy if it was running. Concurrent calls share one restart. */
  async initCore(): Promise<void> {
    // Run both at once, so that a start in flight is aborted before it sees the core disappear.
    this.#restart ??= Promise.all([disconnectCore(this), this.tryInitCore()]).finally(
      () => (this.#restart = null),
    );
    await this.#restart;
  }

  /** Connects if there is no connection; otherwise does nothing. */
  async tryInitCore(): Promise<void> {
    if (service.isConnected) return;
    const setup = this.get(setupActionProvider);
    await (this.get(isStartProvider) ? setup.updateStatus(true) : setup.prepareCore());
  }

  /** Handles a crash of the core. */
  async crash(reason: string): Promise<void> {
    await this.#lose(currentAppLocalizations().coreCrashed(reason));
  }

  /** Checks that the core is alive, and replaces it if it is gone or hung. */
  async checkCore(): Promise<void> {
    if (service.isConnected && !(await coreController.getIsInit())) {
      const isStarted = this.get(isStartProvider);
      // A start that was requested during the check has no traffic to lose, so it continues on the new core.
      if (isStarted && !this.get(isListeningProvider)) return this.initCore();
      await this.#lose(isStarted ? currentAppLocalizations().coreLost : '');
    }
    await this.tryInitCore();
  }

  /** In the background the proxy stays marked as started, so that it restarts when the app resumes. */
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
