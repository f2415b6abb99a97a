/** Copy, paste, cut and select-all menu next to the selection. Opens on a long press or a right click. */
import { selectAll } from '@codemirror/commands';
import type { EditorState } from '@codemirror/state';
import type { EditorView } from '@codemirror/view';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { safeRun } from '../../actions/safe-run.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { Button } from '../../widgets/control/Button.tsx';
import type { Editor } from './editor.ts';
import css from './SelectionMenu.module.css';

export function SelectionMenu({ editor: { view, state } }: { editor: Editor }) {
  const texts = useAppLocalizations();
  // Stores the editor state and not a flag, so that a later state can be told from the one the
  // menu was opened in.
  const [openedAt, setOpenedAt] = useState<EditorState>();
  const menu = useRef<HTMLDivElement>(null);
  useOpener(view, menu, setOpenedAt);

  const { main } = state.selection;
  const selected = state.sliceDoc(main.from, main.to);
  const canWrite = !state.readOnly;
  const isAll = main.from === 0 && main.to === state.doc.length;
  const copy = () => navigator.clipboard.writeText(selected);
  // Uses the view's current state, not the rendered one, because the document may change while the
  // clipboard is being read.
  const insert = (text: string) =>
    view.dispatch(view.state.replaceSelection(text), { scrollIntoView: true, userEvent: 'input' });
  // Cut deletes only after the copy has succeeded, so a refused clipboard loses no text. Select
  // all is offered only when part of the text is selected.
  const items = [
    selected && { text: texts.copy, run: copy },
    canWrite && { text: texts.paste, run: async () => insert(await navigator.clipboard.readText()) },
    selected && canWrite && { text: texts.cut, run: () => copy().then(() => insert('')) },
    selected && !isAll && { text: texts.selectAll, run: () => void selectAll(view) },
  ].filter((item) => typeof item === 'object');

  // Without a selection, the menu closes as soon as the editor state changes, for example by typing.
  const isShown = openedAt && (selected || openedAt === state) && items.length > 0;
  // Has no dependency list: the selection and the menu's size can differ after any render, and the
  // menu is moved before the browser paints.
  useLayoutEffect(() => {
    if (isShown) place(menu.current!, view);
  });
  if (!isShown) return null;
  const press = (run: () => unknown) => () => {
    setOpenedAt(undefined);
    // Runs without being awaited, so focus returns to the editor at once, even while the clipboard
    // is pending.
    void safeRun(run);
    view.focus();
  };
  return (
    <div ref={menu} className={css.menu} role="toolbar" onPointerDown={(event) => event.preventDefault()}>
      {items.map(({ text, run }) => (
        <Button key={text} onPressed={press(run)}>
          {text}
        </Button>
      ))}
    </div>
  );
}

function useOpener(
  view: EditorView,
  menu: { current: HTMLElement | null },
  setOpenedAt: (state: EditorState | undefined) => void,
) {
  useEffect(() => {
    const open = (event: MouseEvent) => {
      event.preventDefault();
      selectAt(view, event);
      // Must follow selectAt, whose dispatch creates a new state. With the earlier one stored, a
      // menu without a selection would count as outdated and not appear.
      setOpenedAt(view.state);
    };
    const close = ({ target }: Event) => {
      // Events inside the menu are ignored, or pressing a button would close the menu before its
      // click arrives.
      if (!menu.current?.contains(target as Node)) setOpenedAt(undefined);
    };
    view.contentDOM.addEventListener('contextmenu', open);
    view.scrollDOM.addEventListener('scroll', close);
    document.addEventListener('pointerdown', close);
    document.addEventListener('keydown', close);
    return () => {
      view.contentDOM.removeEventListener('contextmenu', open);
      view.scrollDOM.removeEventListener('scroll', close);
      document.removeEventListener('pointerdown', close);
      document.removeEventListener('keydown', close);
    };
  }, [view, menu, setOpenedAt]);
}

/** Selects the word under the pointer, unless the press is inside the current selection. */
function selectAt(view: EditorView, event: MouseEvent) {
  const { main } = view.state.selection;
  // With false, the nearest position is returned even if the pointer is beside the text, so the
  // result is not null.
  const at = view.posAtCoords({ x: event.clientX, y: event.clientY }, false);
  if (!main.empty && at >= main.from && at <= main.to) return;
  // Where there is no word, only the cursor is placed. The menu then has paste alone, or does not
  // open in a read-only editor.
  const { from, to } = view.state.wordAt(at) ?? { from: at, to: at };
  view.dispatch({ selection: { anchor: from, head: to } });
}

/**
 * Pixels kept free between the menu and the selection, and at the edges of the area.
 */
const gap = 8;

/** Positions the menu above the selection, or below it if there is no room. */
function place(menu: HTMLElement, view: EditorView) {
  // Editor coordinates refer to the window, so the area's origin is subtracted to place the menu
  // within its offset parent.
  const area = menu.offsetParent!.getBoundingClientRect();
  const { from, to } = view.state.selection.main;
  // The coordinates are null for a position that is not rendered, for example when the selection
  // starts far above the visible part. The area's edge stands in.
  const start = view.coordsAtPos(from, 1) ?? area;
  const end = view.coordsAtPos(to, -1) ?? start;
  const above = start.top - area.top - menu.offsetHeight - gap;
  // With the selection from 30 to 50 and a menu 40 high, above is 30 - 40 - 8 = -18, so the menu
  // goes below at 58. The second value keeps it inside the area.
  const below = Math.min(end.bottom - area.top + gap, area.height - menu.offsetHeight - gap);
  const left = Math.min(start.left - area.left, area.width - menu.offsetWidth - gap);
  // The left gap is applied last, so a menu wider than the area keeps its beginning visible.
  menu.style.translate = `${Math.max(gap, left)}px ${above >= 0 ? above : below}px`;
}
