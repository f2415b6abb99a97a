import type { EditorState } from '@codemirror/state';
import type { EditorView } from '@codemirror/view';

/** A snapshot of the editor. A new object is created after every change. */
export interface Editor {
  view: EditorView;
  state: EditorState;
}

/** Replaces the whole text in a single undo step. */
export function replaceText({ view }: Editor, text: string) {
  view.dispatch({
    changes: { from: 0, to: view.state.doc.length, insert: text },
    selection: { anchor: 0 },
    scrollIntoView: true,
    userEvent: 'input',
  });
}
