import type { EditorState } from '@codemirror/state';
import type { EditorView } from '@codemirror/view';

/** The editor as it stands: made anew after each change. */
export interface Editor {
  view: EditorView;
  state: EditorState;
}

/** Puts another text in place of the whole, as one step that can be undone. */
export function replaceText({ view }: Editor, text: string) {
  view.dispatch({
    changes: { from: 0, to: view.state.doc.length, insert: text },
    selection: { anchor: 0 },
    scrollIntoView: true,
    userEvent: 'input',
  });
}
