/** Shows the queued questions and messages one at a time. */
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

const shown = new WeakSet<Question>();

async function ask(question: Question, show: ReturnType<typeof useShow>) {
  if (shown.has(question)) return;
  shown.add(question);
  let result: boolean | undefined;
  try {
    // Loaded on demand, because its controls would otherwise be part of every first screen.
    const { QuestionDialog } = await import('./QuestionDialog.tsx');
    const content = <QuestionDialog question={question} />;
    const isDismissible = question.kind !== 'disclaimer';
    result = await show<boolean>({ surface: 'dialog', content, isDismissible, isGlobal: true });
  } finally {
    // Dequeue even if the import failed, or no later question would ever be shown.
    questions.resolve(question, result);
  }
}
