/** Dialog with a list of options. Tapping one closes the dialog with that option. */
import { useLayoutEffect, useRef, type KeyboardEvent } from 'react';
import { useRoute } from '../../navigation/NavigatorView.tsx';
import { RadioItem } from '../list/ListItem.tsx';
import { CommonDialog } from './CommonDialog.tsx';

export interface OptionsDialogProps<T> {
  title: string;
  options: readonly T[];
  value: T;
  textOf: (option: T) => string;
}

/** Wraps the chosen option, because undefined means "dismissed" but may also be an option. */
export interface Choice<T> {
  value: T;
}

export function OptionsDialog<T>({ title, options, value, textOf }: OptionsDialogProps<T>) {
  const route = useRoute();
  const list = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const selected = list.current!.querySelector<HTMLElement>(':checked');
    selected?.focus({ preventScroll: true });
    selected?.closest('label')?.scrollIntoView({ block: 'start' });
  }, []);
  return (
    <CommonDialog title={title} padding="16px 8px">
      <div ref={list} role="radiogroup" aria-labelledby={route?.id} onKeyDown={moveFocus}>
        {options.map((option, index) => (
          <RadioItem
            key={index}
            group={route?.id ?? title}
            title={textOf(option)}
            isSelected={option === value}
            onSelected={() => route?.close({ value: option } satisfies Choice<T>)}
          />
        ))}
      </div>
    </CommonDialog>
  );
}

const steps: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 };

/** Makes the arrow keys only move focus. By default they would select, closing the dialog on the first key press. */
function moveFocus(event: KeyboardEvent<HTMLElement>) {
  const step = steps[event.key];
  const options = [...event.currentTarget.querySelectorAll('input')];
  const focused = options.findIndex((option) => option === document.activeElement);
  if (step === undefined && event.key !== 'Enter') return;
  // Otherwise Enter would also press the dialog's opener, which gets the focus back.
  event.preventDefault();
  if (step === undefined) options[focused]?.click();
  else options.at((focused + step) % options.length)?.focus();
}
