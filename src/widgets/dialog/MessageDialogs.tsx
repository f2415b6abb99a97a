/** Shows the questions and messages that wait in the queue, one after another. */
import { useEffect, useSyncExternalStore } from 'react';
import { waitingMessages, type Question } from '../../navigation/messages.ts';
import { useShow } from '../../navigation/NavigatorView.tsx';

const { questions } = waitingMessages;

export function MessageDialogs() {
  const show = useShow();
  const next = useSyncExternalStore(questions.items.listen, () => questions.items.get()[0]);
  useEffect(() => {
    if (next) void ask(next, show);
  }, [next, show]);
  return null;
}

const asked = new WeakSet<Question>();

async function ask(question: Question, show: ReturnType<typeof useShow>) {
  if (asked.has(question)) return;
  asked.add(question);
  let answer: boolean | undefined;
  try {
    // Loaded on demand, because its controls would otherwise be part of every first screen.
    const { QuestionDialog } = await import('./QuestionDialog.tsx');
    const content = <QuestionDialog question={question} />;
    const isDismissible = question.kind !== 'disclaimer';
    answer = await show<boolean>({ surface: 'dialog', content, isDismissible, isGlobal: true });
  } finally {
    // Also when it could not be loaded, or no later question would ever be shown.
    questions.answer(question, answer);
  }
}
