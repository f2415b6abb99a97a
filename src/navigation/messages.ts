/** Messages, questions and notices that any code can send. They wait here until a component shows them. */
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
  /** False: there is only the button that confirms. */
  cancelable?: boolean | undefined;
}

/** What failed while several things were updated: its name, and why. */
export interface UpdatingMessage {
  label: string;
  text: string;
}

export type Question = { id: string } & (
  | { kind: 'message'; message: ReactNode; options: MessageOptions }
  | { kind: 'updates'; messages: readonly UpdatingMessage[] }
  | { kind: 'disclaimer' }
);

/** Things to show one after another. Each is answered once, and then makes room for the next. */
class Queue<Item extends { id: string }, Answer> {
  readonly items = new Watched<readonly Item[]>([]);
  readonly #answers = new Map<string, (answer: Answer) => void>();

  add(item: Item): Promise<Answer> {
    this.items.set([...this.items.get(), item]);
    return new Promise((answer) => this.#answers.set(item.id, answer));
  }

  answer(item: Item, answer: Answer) {
    this.items.set(this.items.get().filter((other) => other !== item));
    this.#answers.get(item.id)?.(answer);
    this.#answers.delete(item.id);
  }
}

export const waitingMessages = {
  notices: new Queue<Notice, void>(),
  questions: new Queue<Question, boolean | undefined>(),
};

/** A short notice at the top of the screen. An empty text shows nothing, nor does one that is waiting already. */
export function showNotifier(text: string, action?: NoticeAction) {
  if (!text || waitingMessages.notices.items.get().some((notice) => notice.text === text)) return;
  commonPrint.log(`message: ${text}`);
  void waitingMessages.notices.add({ id: crypto.randomUUID(), text, action });
}

/** True when confirmed, false when cancelled, undefined when dismissed. */
export const showMessage = (message: ReactNode, options: MessageOptions = {}) =>
  waitingMessages.questions.add({ id: crypto.randomUUID(), kind: 'message', message, options });

export const showAllUpdatingMessagesDialog = (messages: readonly UpdatingMessage[]) =>
  waitingMessages.questions.add({ id: crypto.randomUUID(), kind: 'updates', messages });

/** Whether the user agreed. */
export async function showDisclaimer(): Promise<boolean> {
  return (await waitingMessages.questions.add({ id: crypto.randomUUID(), kind: 'disclaimer' })) ?? false;
}
