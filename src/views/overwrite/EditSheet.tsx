/** The sheet in which a rule or a proxy group is edited. Nothing is stored before it is saved. */
import checkIcon from '@material-design-icons/svg/filled/check.svg?raw';
import {
  createContext,
  useCallback,
  useContext,
  useEffect,
  useEffectEvent,
  useMemo,
  useRef,
  useState,
  type ReactNode,
} from 'react';
import { equal } from '../../../values/equal.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { showMessage } from '../../navigation/messages.ts';
import { useBackGuard, useNavigator, useShow } from '../../navigation/NavigatorView.tsx';
import { IconButton } from '../../widgets/control/Button.tsx';
import { AdaptiveSheetScaffold } from '../../widgets/page/AdaptiveSheetScaffold.tsx';
import { SheetPages, useSheet, useShowSheet } from '../../widgets/page/sheets.tsx';
import { ProfileIdProvider } from './ProfileIdProvider.tsx';
import css from './EditSheet.module.css';

interface EditOptions<T> {
  item: T;
  /** The first page: an `EditScaffold`. */
  editor: ReactNode;
  /** Answers whether the item was stored. */
  save: (item: T) => Promise<boolean>;
}

export function useShowEditSheet(profileId: bigint) {
  const showSheet = useShowSheet();
  return <T extends object>(options: EditOptions<T>) =>
    void showSheet(
      <ProfileIdProvider profileId={profileId}>
        <EditSheet {...(options as unknown as EditOptions<object>)} />
      </ProfileIdProvider>,
      { maxWidth: 400, isScrollControlled: true },
    );
}

interface EditSheetState<T> {
  item: T;
  /** As it was when the sheet opened. */
  original: T;
  change: (update: (item: T) => Partial<T>) => void;
  /** Stores the item and closes the sheet. */
  submit: () => Promise<void>;
  /** Whether the sheet may close: asks what to do with unsaved changes. */
  mayLeave: () => Promise<boolean>;
  /** Runs `apply` before the item is compared or saved, and when the answer is called. */
  keepPending: (apply: () => void) => () => void;
  /** Shows a page within the sheet. On a phone it takes this percentage of the height. */
  setHeights: (update: (heights: readonly number[]) => readonly number[]) => void;
}

const EditSheetContext = createContext<EditSheetState<object> | undefined>(undefined);

/** The item under edit, for every page of the sheet. */
export function useEditSheet<T>(): EditSheetState<T> {
  const sheet = useContext(EditSheetContext);
  if (!sheet) throw new Error('Only inside an edit sheet');
  return sheet as unknown as EditSheetState<T>;
}

function EditSheet({ item: original, editor, save }: EditOptions<object>) {
  const texts = useAppLocalizations();
  const { type, close } = useSheet();
  const [item, setItem] = useState(original);
  const [heights, setHeights] = useState<readonly number[]>([]);
  const latest = useRef(item);
  const pending = useRef(new Set<() => void>());
  const isSaving = useRef(false);

  const change = useCallback((update: (item: object) => object) => {
    latest.current = { ...latest.current, ...update(latest.current) };
    setItem(latest.current);
  }, []);
  const keepPending = useCallback((apply: () => void) => {
    pending.current.add(apply);
    return () => {
      pending.current.delete(apply);
      apply();
    };
  }, []);
  const current = () => {
    for (const apply of pending.current) apply();
    return latest.current;
  };
  /** A second tap stores nothing twice. */
  const store = async () => {
    if (isSaving.current) return false;
    isSaving.current = true;
    return save(current()).finally(() => (isSaving.current = false));
  };
  const mayLeave = async () => {
    if (equal(current(), original)) return true;
    return (await showMessage(texts.dataChangedSave)) ? store() : true;
  };
  const submit = async () => {
    if (await store()) close();
  };
}
