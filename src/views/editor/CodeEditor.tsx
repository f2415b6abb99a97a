/** The code editor: syntax highlighting, line numbers, folding, undo and search. */
import { defaultKeymap, history, historyKeymap, indentWithTab } from '@codemirror/commands';
import { javascript } from '@codemirror/lang-javascript';
import { json } from '@codemirror/lang-json';
import { yaml } from '@codemirror/lang-yaml';
import {
  bracketMatching,
  codeFolding,
  foldGutter,
  foldKeymap,
  indentOnInput,
  syntaxHighlighting,
} from '@codemirror/language';
import { search, searchKeymap, searchPanelOpen } from '@codemirror/search';
import { EditorState, type Extension } from '@codemirror/state';
import { EditorView, keymap, lineNumbers, type EditorViewConfig } from '@codemirror/view';
import { useEffectEvent, useLayoutEffect, useRef, useState, type RefObject } from 'react';
import { createPortal } from 'react-dom';
import css from './CodeEditor.module.css';
import { codeColors } from './code-colors.ts';
import type { Editor } from './editor.ts';
import { FindPanel, openFindPanel } from './FindPanel.tsx';
import { SelectionMenu } from './SelectionMenu.tsx';

const grammars = { yaml, javaScript: javascript, json };
export type Language = keyof typeof grammars;

interface CodeEditorProps {
  /** Changing it replaces the text and clears the undo history. */
  content: string;
  languages: readonly Language[];
  isReadOnly: boolean;
  /** Accessible name. */
  label: string;
  editor: Editor | undefined;
  onChanged: (editor: Editor) => void;
}

export function CodeEditor({ content, languages, isReadOnly, label, editor, onChanged }: CodeEditorProps) {
  const place = useRef<HTMLDivElement>(null);
  // One div for the component's whole life: CodeMirror mounts it as the search panel, and React
  // renders into it through the portal below.
  const [findPanel] = useState(() => document.createElement('div'));
  // Built once, because the effect in useView depends on this array: a new one per render would
  // recreate the view each time. Later changes to languages, isReadOnly or label therefore have no
  // effect.
  const [extensions] = useState(() => [
    ...common,
    search({ literal: true, createPanel: () => ({ dom: findPanel, top: true }) }),
    ...languages.map((language) => grammars[language]()),
    EditorView.contentAttributes.of({ 'aria-label': label, tabindex: '0' }),
    EditorState.readOnly.of(isReadOnly),
    EditorView.editable.of(!isReadOnly),
  ]);
  useView({ place, content, extensions, onChanged });
  return (
    <div ref={place} className={css.editor}>
      {editor && searchPanelOpen(editor.state) && createPortal(<FindPanel editor={editor} />, findPanel)}
      {editor && <SelectionMenu editor={editor} />}
    </div>
  );
}

/**
 * Earlier key bindings win, so Mod-f must stand before searchKeymap, which binds the same key to
 * CodeMirror's own command.
 */
const common = [
  lineNumbers(),
  foldGutter(),
  codeFolding(),
  history(),
  indentOnInput(),
  bracketMatching(),
  syntaxHighlighting(codeColors),
  EditorView.lineWrapping,
  keymap.of([
    { key: 'Mod-f', run: openFindPanel },
    ...defaultKeymap,
    ...historyKeymap,
    ...searchKeymap,
    ...foldKeymap,
    indentWithTab,
  ]),
];

interface ViewOptions extends Pick<CodeEditorProps, 'content' | 'onChanged'> {
  place: RefObject<HTMLElement | null>;
  extensions: Extension;
}

/**
 * Creates the editor view. It is destroyed while its page is hidden, and recreated with the same text, history and
 * scroll position.
 */
function useView({ place, content, extensions, onChanged }: ViewOptions) {
  // Calls the latest onChanged without making it a dependency, so a new callback does not rebuild
  // the view.
  const notify = useEffectEvent(onChanged);
  const last = useRef<{ content: string; config: EditorViewConfig }>(null);
  useLayoutEffect(() => {
    // Updates without a transaction, such as layout or viewport changes, leave the state as it was
    // and are not reported.
    const changed = EditorView.updateListener.of(({ view, state, transactions }) => {
      if (transactions.length > 0) notify({ view, state });
    });
    const fresh = { doc: content, extensions: [extensions, changed] };
    // Same content means the page was only hidden, so the saved state is resumed with its undo
    // history. Different content, such as '' followed by the loaded text, starts from a fresh
    // state with nothing to undo.
    const config = last.current?.content === content ? last.current.config : fresh;
    const view = new EditorView({ ...config, parent: place.current! });
    // Creating a view runs no transaction, so the listener stays silent and the first snapshot has
    // to be handed over here.
    notify({ view, state: view.state });
    return () => {
      // The scroll position must be taken while the view still exists, hence before destroy.
      last.current = { content, config: { state: view.state, scrollTo: view.scrollSnapshot() } };
      view.destroy();
    };
  }, [place, content, extensions]);
}
