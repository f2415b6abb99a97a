/** The sheet in which a rule or a proxy group is edited, and the pages that open inside it. */
import checkIcon from '@material-design-icons/svg/filled/check.svg?raw';
import {
  createContext,
  useContext,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
  type ReactNode,
  type RefObject,
} from 'react';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { showMessage } from '../../navigation/messages.ts';
import { useBackGuard, useNavigator, useShow } from '../../navigation/NavigatorView.tsx';
import { IconButton } from '../../widgets/control/Button.tsx';
import { DecorationListItem } from '../../widgets/list/DecorationListItem.tsx';
import { InfoSection } from '../../widgets/list/Section.tsx';
import { AdaptiveSheetScaffold } from '../../widgets/page/AdaptiveSheetScaffold.tsx';
import { SheetPages, useSheet, useShowSheet } from '../../widgets/page/sheets.tsx';
import { ProfileIdProvider } from './ProfileIdProvider.tsx';
import { SheetBody } from './SheetBody.tsx';
import { useEditedItem, type EditedItem } from './use-edited-item.ts';
import css from './EditSheet.module.css';

interface EditOptions<T> {
  item: T;
  /** The first page: an `EditScaffold`. */
  editor: ReactNode;
  /** Height of a bottom sheet's first page, as a percentage of the screen. */
  height: number;
  /** Resolves with whether the item was stored. */
  store: (item: T) => Promise<boolean>;
}

export function useShowEditSheet(profileId: bigint) {
  const showSheet = useShowSheet();
  return <T extends object>(options: EditOptions<T>) =>
    void showSheet(
      <ProfileIdProvider profileId={profileId}>
        <EditSheet {...options} />
      </ProfileIdProvider>,
      { maxWidth: 400, isScrollControlled: true },
    );
}

interface OpenSheet extends EditedItem<object> {
  setHeights: (update: (heights: readonly number[]) => readonly number[]) => void;
}

const OpenSheetContext = createContext<OpenSheet | undefined>(undefined);

function useOpenSheet(): OpenSheet {
  const sheet = useContext(OpenSheetContext);
  if (!sheet) throw new Error('Must be used inside an edit sheet');
  return sheet;
}

/** Returns the item being edited, on any page of its sheet. */
export const useEditSheet = <T,>() => useOpenSheet() as unknown as EditedItem<T>;

/** Returns a function that opens a page inside the sheet. `height` is a percentage of the screen. */
export function useShowPage() {
  const show = useShow();
  const { setHeights } = useOpenSheet();
  return async <T,>(content: ReactNode, height: number): Promise<T | undefined> => {
    setHeights((heights) => [...heights, height]);
    const result = await show<T>({ surface: 'page', content });
    setHeights((heights) => heights.slice(0, -1));
    return result;
  };
}

function EditSheet<T extends object>({ item, editor, height, store }: EditOptions<T>) {
  const { type } = useSheet();
  const frame = useRef<HTMLDivElement>(null);
  const edited = useEditedItem(item, store);
  const [heights, setHeights] = useState<readonly number[]>([height]);
  const sheet = { ...edited, setHeights } as unknown as OpenSheet;
  return (
    <OpenSheetContext value={sheet}>
      <div
        ref={frame}
        className={css.sheet}
        data-bottom={type === 'bottomSheet' || undefined}
        style={{ '--share': heights.at(-1) }}
      >
        <SheetPages>
          <FirstPage frame={frame}>{editor}</FirstPage>
        </SheetPages>
      </div>
    </OpenSheetContext>
  );
}

function FirstPage({ frame, children }: { frame: RefObject<HTMLElement | null>; children: ReactNode }) {
  const texts = useAppLocalizations();
  const pages = useNavigator();
  const { close } = useSheet();
  const { mayLeave } = useOpenSheet();
  useBackGuard(mayLeave);
  const leaveAll = async () => {
    if ((await showMessage(texts.confirmExitWindow)) && (await mayLeave())) close();
  };
  /** By default, a tap outside would only close the top page instead of the whole sheet. */
  useTapOutside(frame, () => {
    if (pages.top === pages.home) return false;
    void leaveAll();
    return true;
  });
  return children;
}

/** `onTapped` returns whether it handled the tap. */
function useTapOutside(content: RefObject<HTMLElement | null>, onTapped: () => boolean) {
  const tapped = useEffectEvent(onTapped);
  useEffect(() => {
    const sheet = content.current!.closest('[role=dialog]');
    const layer = sheet?.parentElement;
    const onClick = (event: Event) => {
      if (!sheet!.contains(event.target as Node) && tapped()) event.stopPropagation();
    };
    layer?.addEventListener('click', onClick, { capture: true });
    return () => layer?.removeEventListener('click', onClick, { capture: true });
  }, [content]);
}

interface EditScaffoldProps {
  title: string;
  /** Only passed for an item that is already stored. */
  onDelete?: (() => void) | undefined;
  /** Titled sections of rows. */
  children: ReactNode;
}

/** Frame of the first page, with the save button. */
export function EditScaffold({ title, onDelete, children }: EditScaffoldProps) {
  const texts = useAppLocalizations();
  const submit = useSubmit();
  return (
    <AdaptiveSheetScaffold
      title={title}
      overlayHeader
      actions={<IconButton icon={checkIcon} label={texts.save} onPressed={submit} />}
    >
      <SheetBody>
        {children}
        {onDelete && (
          <InfoSection title={texts.action}>
            <DecorationListItem
              title={<span className={css.delete}>{texts.delete}</span>}
              onPressed={onDelete}
            />
          </InfoSection>
        )}
      </SheetBody>
    </AdaptiveSheetScaffold>
  );
}

/** Returns a function that saves the item and closes the sheet. */
export function useSubmit(): () => void {
  const { save } = useOpenSheet();
  const { close } = useSheet();
  return () => void save().then((isStored) => isStored && close());
}
