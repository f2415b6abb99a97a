/** Queues for the messages, questions and notices that any code can send. Components display them. */
import type { ReactNode } from 'react';
import { commonPrint } from '../common/app-log.ts';
import { Watched } from '../common/watched.ts';

export interface Notice {
  id: string;
  text: string;
  action?: NoticeAction | undefined;
}

export interface NoticeAction {
  text: string;
  run: () => void;
}

export interface MessageOptions {
  title?: string | undefined;
  confirmText?: string | undefined;
  cancelText?: string | undefined;
  /** If false, only the confirm button is shown. */
  cancelable?: boolean | undefined;
}

/** One failure of a batch update: the item's name and the error message. */
export interface UpdatingMessage {
  label: string;
  text: string;
}

type QuestionContent =
  | { kind: 'message'; message: ReactNode; options: MessageOptions }
  | { kind: 'updates'; messages: readonly UpdatingMessage[] }
  | { kind: 'disclaimer' };

export type Question = QuestionContent & { id: string };

/** Items shown one at a time. `resolve` removes an item and resolves the promise that `add` returned for it. */
class Queue<Item extends { id: string }, Result> {
  readonly items = new Watched<readonly Item[]>([]);
  readonly #resolvers = new Map<string, (result: Result) => void>();

  add(item: Item): Promise<Result> {
    this.items.set([...this.items.get(), item]);
    return new Promise((resolve) => this.#resolvers.set(item.id, resolve));
  }

  resolve(item: Item, result: Result) {
    this.items.set(this.items.get().filter((other) => other !== item));
    this.#resolvers.get(item.id)?.(result);
    this.#resolvers.delete(item.id);
  }
}

export const waitingMessages = {
  notices: new Queue<Notice, void>(),
  questions: new Queue<Question, boolean | undefined>(),
};

/** Shows a short notice at the top of the screen. Ignores an empty string and a text that is already queued. */
export function showNotifier(text: string, action?: NoticeAction) {
  if (!text || waitingMessages.notices.items.get().some((notice) => notice.text === text)) return;
  commonPrint.log(`message: ${text}`);
  void waitingMessages.notices.add({ id: crypto.randomUUID(), text, action });
}

const ask = (content: QuestionContent) =>
  waitingMessages.questions.add({ ...content, id: crypto.randomUUID() });

/** Resolves with true if confirmed, false if cancelled and undefined if dismissed. */
export const showMessage = (message: ReactNode, options: MessageOptions = {}) =>
  ask({ kind: 'message', message, options });

export const showAllUpdatingMessagesDialog = (messages: readonly UpdatingMessage[]) =>
  ask({ kind: 'updates', messages });

/** Resolves with whether the user agreed. */
export const showDisclaimer = async () => (await ask({ kind: 'disclaimer' })) === true;
