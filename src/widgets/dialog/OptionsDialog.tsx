/** Dialog that offers a list of options; a tap on one answers it. */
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

/** What was chosen. (No choice at all is undefined, which may itself be an option.) */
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

/** Arrow keys would otherwise choose, and so close the dialog, with the first step. */
function moveFocus(event: KeyboardEvent<HTMLElement>) {
  const step = steps[event.key];
  const options = [...event.currentTarget.querySelectorAll('input')];
  const focused = options.findIndex((option) => option === document.activeElement);
  if (step === undefined && event.key !== 'Enter') return;
  // Enter would go on to press what opened the dialog, as the focus returns there.
  event.preventDefault();
  if (step === undefined) options[focused]?.click();
  else options.at((focused + step) % options.length)?.focus();
}
