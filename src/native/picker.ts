/** Lets the user pick and save files. The host copies them into and out of the app's folder. */
import { bridge } from '../../bridge/client.ts';
import { pickFile, type PickedFile } from '../../bridge/pick-file.ts';
import { appPath } from '../common/app-path.ts';
import { isUrl } from '../common/http/url.ts';
import { readQrCode } from '../common/qr-code.ts';
import { currentAppLocalizations } from '../l10n/localizations.ts';

export const picker = {
  /** Returns the name and path of a copy, or null if the user cancels. */
  pickFile: (accept?: string): Promise<PickedFile | null> => pickFile(accept),

  /** Returns where the file was saved, or null if it was not. */
  async saveFile(name: string, content: string | Uint8Array): Promise<string | null> {
    const path = appPath.temporaryFile();
    await bridge.call('file.write', path, content);
    return picker.saveFileWithPath(name, path);
  },

  /** Like `saveFile`, with the content in a temporary file, which is always deleted. */
  async saveFileWithPath(name: string, path: string): Promise<string | null> {
    try {
      return await bridge.call('phone.saveFile', path, name);
    } finally {
      await bridge.call('file.delete', path);
    }
  },

  /** Returns the URL in a picked image's QR code, or null if the user cancels. Throws if the image has no such code. */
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
