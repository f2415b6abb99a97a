/** Full-screen text editor: title, save button, menu, import, and confirmation before leaving. */
import downIcon from '@material-design-icons/svg/filled/arrow_downward.svg?raw';
import redoIcon from '@material-design-icons/svg/filled/redo.svg?raw';
import saveIcon from '@material-design-icons/svg/filled/save.svg?raw';
import searchIcon from '@material-design-icons/svg/filled/search.svg?raw';
import undoIcon from '@material-design-icons/svg/filled/undo.svg?raw';
import { redo, redoDepth, undo, undoDepth } from '@codemirror/commands';
import { Text } from '@codemirror/state';
import { useStore } from 'jotai';
import { useMemo, useState, type ReactNode } from 'react';
import { safeRun } from '../../actions/safe-run.ts';
import { downloadText, pickText } from '../../actions/text-import.ts';
import { isUrl } from '../../common/http/url.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { useBackGuard } from '../../navigation/NavigatorView.tsx';
import { IconButton } from '../../widgets/control/Button.tsx';
import { CommonPopupMenu } from '../../widgets/control/CommonPopupMenu.tsx';
import { useDialogs } from '../../widgets/dialog/dialogs.tsx';
import { FadeBox } from '../../widgets/FadeBox.tsx';
import { AppBar, BackButton } from '../../widgets/page/AppBar.tsx';
import { CommonScaffold } from '../../widgets/page/CommonScaffold.tsx';
import { CommonCircleLoading } from '../../widgets/status/CommonCircleLoading.tsx';
import { useUnloadQuestion } from '../use-unload-question.ts';
import { CodeEditor, type Language } from './CodeEditor.tsx';
import { replaceText, type Editor } from './editor.ts';
import css from './EditorPage.module.css';
import { openFindPanel } from './FindPanel.tsx';

interface EditorPageProps {
  /**
   * Starting value of the title field, and the baseline that a changed title is compared with.
   */
  title: string;
  /** Null while it is being loaded. */
  content: string | null;
  languages: readonly Language[];
  editableTitle?: boolean;
  /** Offers importing the text from a URL or a file. */
  allowImport?: boolean;
  /** Does not close the page. The editor is read-only if omitted. */
  onSave?: (title: string, text: string) => void;
  /** Called on back. Returns whether the page may close. */
  onPop?: (title: string, text: string) => boolean | Promise<boolean>;
}

/**
 * The page keeps the title and the latest editor snapshot. CodeEditor passes up a new snapshot
 * after every change through setEditor, and that render recomputes the save button, the menu and
 * the leave guards from it.
 */
export function EditorPage({ content, languages, editableTitle, allowImport, ...props }: EditorPageProps) {
  const { onSave, onPop } = props;
  const { unnamed } = useAppLocalizations();
  const [title, setTitle] = useState(props.title);
  // Undefined until CodeEditor has created its view and reported the first snapshot.
  const [editor, setEditor] = useState<Editor>();
  // Fixed at the first render, as CodeEditor also reads the flag only once. Both must agree for
  // the page's whole life.
  const [isReadOnly] = useState(!onSave);
  // Lines are joined with \n, whatever line breaks the content came with.
  const text = () => editor?.state.doc.toString() ?? '';
  // The condition waits for the editor, so onPop is not handed the '' that text() returns before
  // there is one.
  useBackGuard(() => onPop?.(title, text()) ?? true, Boolean(onPop && editor));

  // Splits at \r\n, \r and \n just as CodeMirror does by default. Otherwise 'a: 1\r\nb: 2' would
  // differ from the freshly loaded document and count as changed.
  const start = useMemo(() => Text.of((content ?? '').split(/\r\n?|\n/)), [content]);
  // Compares the text itself instead of keeping a flag, so undoing every edit makes the page
  // unchanged again.
  const isChanged = title !== props.title || (editor && !editor.state.doc.eq(start));
  useUnloadQuestion(Boolean(isChanged) && !isReadOnly);
  const actions = (
    <>
      {!isReadOnly && (
        <SaveButton onPressed={isChanged && onSave ? () => onSave(title, text()) : undefined} />
      )}
      {editor && <Menu editor={editor} canImport={Boolean(allowImport) && !isReadOnly} />}
    </>
  );
  // While content is null, the editor already exists with an empty text under the loading cover.
  // The loaded text then replaces it through a new editor state.
  return (
    <CommonScaffold
      appBar={
        editableTitle ? (
          <TitleBar title={title} onChanged={setTitle} actions={actions} />
        ) : (
          <AppBar title={title} actions={actions} />
        )
      }
    >
      <div className={css.body}>
        <CodeEditor
          content={content ?? ''}
          languages={languages}
          isReadOnly={isReadOnly}
          label={title || unnamed}
          editor={editor}
          onChanged={setEditor}
        />
        <div className={css.loading}>
          <FadeBox id={content === null}>
            {content === null && (
              <span className={css.cover}>
                <CommonCircleLoading />
              </span>
            )}
          </FadeBox>
        </div>
      </div>
    </CommonScaffold>
  );
}

/**
 * Without onPressed the button is disabled; the page passes undefined as long as nothing has
 * changed.
 */
function SaveButton({ onPressed }: { onPressed: (() => void) | undefined }) {
  const { save } = useAppLocalizations();
  return <IconButton icon={saveIcon} label={save} onPressed={onPressed} />;
}

interface TitleBarProps {
  title: string;
  onChanged: (title: string) => void;
  actions: ReactNode;
}

function TitleBar({ title, onChanged, actions }: TitleBarProps) {
  const { unnamed, name } = useAppLocalizations();
  // The length limit applies to what the user types; a longer title passed in is still shown in
  // full.
  return (
    <header className={css.bar}>
      <BackButton />
      <input
        className={css.title}
        type="text"
        maxLength={20}
        autoComplete="off"
        aria-label={name}
        placeholder={unnamed}
        value={title}
        onChange={(event) => onChanged(event.currentTarget.value)}
      />
      {actions}
    </header>
  );
}

function Menu({ editor, canImport }: { editor: Editor; canImport: boolean }) {
  const texts = useAppLocalizations();
  // Called even when importing is not offered, because hooks must run in the same order on every
  // render.
  const importItem = useImport(editor);
  const { view, state } = editor;
  // Whether undo and redo are possible is read from the snapshot, which is current because each
  // change renders the menu again. The commands themselves act on the live view.
  const items = [
    { label: texts.search, icon: searchIcon, onPressed: () => void openFindPanel(view) },
    { label: texts.undo, icon: undoIcon, onPressed: undoDepth(state) ? () => void undo(view) : undefined },
    { label: texts.redo, icon: redoIcon, onPressed: redoDepth(state) ? () => void redo(view) : undefined },
  ];
  return <CommonPopupMenu items={canImport ? [...items, importItem] : items} />;
}

function useImport(editor: Editor) {
  const texts = useAppLocalizations();
  const store = useStore();
  const { ask } = useDialogs();
  const load = async (read: () => Promise<string | null>) => {
    const text = await safeRun(read);
    // Null leaves the text alone, while an empty string is a real result and clears it. The view
    // may have been destroyed during the wait, which takes its element out of the document, so the
    // text is then dropped.
    if (typeof text === 'string' && editor.view.dom.isConnected) replaceText(editor, text);
  };
  const loadFromUrl = async () => {
    const url = await ask({
      title: texts.import,
      label: texts.url,
      value: '',
      // Returns the message to show, or undefined to accept. Empty input is tested first to get
      // its own message.
      validator: (text) => {
        if (text === '') return texts.emptyTip(texts.value);
        return isUrl(text) ? undefined : texts.urlTip(texts.value);
      },
    });
    // Undefined means that no URL was given, so nothing is loaded.
    if (url !== undefined) await load(() => downloadText(store, url));
  };
  return {
    label: texts.externalFetch,
    icon: downIcon,
    subItems: [
      { label: texts.importUrl, onPressed: () => void loadFromUrl() },
      { label: texts.importFile, onPressed: () => void load(pickText) },
    ],
  };
}
