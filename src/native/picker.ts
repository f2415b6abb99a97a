/** Lets the user pick and save files, which the phone copies from and to its other folders. */
import { bridge } from '../../bridge/client.ts';
import { pickFile, type PickedFile } from '../../bridge/pick-file.ts';
import { appPath } from '../common/app-path.ts';
import { isUrl } from '../common/http/address.ts';
import { readQrCode } from '../common/qr-code.ts';
import { currentAppLocalizations } from '../l10n/localizations.ts';

export const picker = {
  /** Name and path of a copy. Nothing when the user cancels. */
  pickFile: (accept?: string): Promise<PickedFile | null> => pickFile(accept),

  /** Answers where the file was saved, or nothing when it was not. */
  async saveFile(name: string, content: string | Uint8Array): Promise<string | null> {
    const path = appPath.temporaryFile();
    await bridge.call('file.write', path, content);
    return picker.saveFileWithPath(name, path);
  },

  /** Like `saveFile`, with a temporary file as the content. It is deleted in every case. */
  async saveFileWithPath(name: string, path: string): Promise<string | null> {
    try {
      return await bridge.call('phone.saveFile', path, name);
    } finally {
      await bridge.call('file.delete', path);
    }
  },

  /** The address in the QR code of a picture. Nothing when the user picks none, an error when the picture has none. */
  async pickConfigQrCode(): Promise<string | null> {
    const picture = await pickFile('image/*');
    if (!picture) return null;
    const bytes = await bridge.call('file.read', picture.path);
    await bridge.call('file.delete', picture.path);
    const url = bytes && (await readQrCode(new Blob([new Uint8Array(bytes)])).catch(() => null));
    if (!url || !isUrl(url)) throw new Error(currentAppLocalizations().pleaseUploadValidQrcode);
    return url;
  },
};
