/** The file of the profile being edited: size and age, upload, editor page, and the unsaved content. */
import { useAtomValue } from 'jotai';
import { useEffect, useState } from 'react';
import { pickContent } from '../../actions/pick-content.ts';
import { profileFileActionProvider } from '../../actions/profiles/profile-file-action.ts';
import { safeRun } from '../../actions/safe-run.ts';
import { textOfBytes } from '../../actions/text-import.ts';
import { displayLabel, type Profile } from '../../models/profile.ts';
import { useRoute, useShow } from '../../navigation/NavigatorView.tsx';
import { ProfileFileEditor } from './ProfileFileEditor.tsx';

interface FileInfo {
  size: number;
  /** Milliseconds since 1970. */
  modified: number;
}

export function useProfileFile(profile: Profile) {
  const { id } = profile;
  const action = useAtomValue(profileFileActionProvider);
  const show = useShow();
  const form = useRoute();
  const [info, setInfo] = useState<FileInfo>();
  /** The content that a save will store. */
  const [pending, setPending] = useState<Uint8Array | null>(null);

  useEffect(() => {
    let isWanted = true;
    void safeRun(() => action.stat(id)).then(
      (file) => isWanted && setInfo((now) => now ?? file ?? { size: 0, modified: Date.now() }),
    );
    return () => void (isWanted = false);
  }, [action, id]);

  const replace = (bytes: Uint8Array) => {
    setPending(bytes);
    setInfo({ size: bytes.length, modified: Date.now() });
  };
  return {
    info,
    pending,
    async upload() {
      const file = await safeRun(pickContent);
      if (file && file.bytes.length > 0) replace(file.bytes);
    },
    async edit() {
      const text = await safeRun(async () =>
        textOfBytes(pending ?? (await action.read(id)) ?? new Uint8Array()),
      );
      // While the file was read, the form may have been closed, or a double tap may have opened the editor.
      if (text === undefined || form?.navigator.top !== form) return;
      const content = <ProfileFileEditor title={displayLabel(profile)} text={text} />;
      const edited = await show<string>({ surface: 'page', content });
      if (edited !== undefined) replace(new TextEncoder().encode(edited));
    },
  };
}
