/** Client for the WebDAV backup server: ping, upload, download. */
import { bridge } from '../../../bridge/client.ts';
import { HttpTimeouts } from '../../../bridge/contract.ts';
import { appPath } from '../../common/app-path.ts';
import { HttpFailure, type Http, type HttpResponse } from '../../common/http/http.ts';
import { currentAppLocalizations } from '../../l10n/localizations.ts';
import type { DAVProps } from '../../models/settings.ts';
import { largestBackup } from '../../tasks/backup/archive-format.ts';
import { authorization, chooseChallenge, type Challenge } from './http-login.ts';

const folder = '/Lumvane/';
const timeouts = HttpTimeouts({ connect: 8000, send: 60_000, idle: 60_000 });

/** A request is retried for the first auth challenge, then once for each redirect target that challenges again. */
const maxLoginAttempts = 4;

/** The name is untrusted: it can come from a restored archive. */
export const leavesBackupFolder = (fileName: string) => fileName.split(/[/\\]/).includes('..');

export class DAVClient {
  /** The server's latest auth challenge, and how many requests have used it. */
  #challenge: Challenge | null = null;
  #nonceCount = 0;

  constructor(
    private readonly props: DAVProps,
    private readonly http: Http,
  ) {}

  get backupFilePath(): string {
    const { fileName } = this.props;
    if (leavesBackupFolder(fileName)) throw new Error(currentAppLocalizations().webDAVBadFileName);
    return folder + fileName;
  }

  /** Whether the server can be reached with this account. */
  async ping(): Promise<boolean> {
    try {
      await this.#order('OPTIONS', '/', [200]);
      return true;
    } catch {
      return false;
    }
  }

  async uploadBackup(path: string): Promise<void> {
    await this.#makeFolder();
    if (!(await bridge.call('file.stat', path))) throw new Error('The backup file is missing');
    await this.#order('PUT', this.backupFilePath, [200, 201, 204], path);
  }

  /** Downloads the archive to `appPath.backup`, where a restore expects it. */
  async downloadBackup(): Promise<void> {
    await this.#makeFolder();
    const response = await this.#send('GET', this.backupFilePath, [200]);
    await response.saveTo(appPath.backup, { maxBytes: largestBackup });
  }

  /** 405 means that the folder already exists. */
  #makeFolder = () => this.#order('MKCOL', folder, [201, 405]);

  async #order(method: string, path: string, accepted: readonly number[], file?: string): Promise<void> {
    await (await this.#send(method, path, accepted, file)).cancel();
  }

  async #send(method: string, path: string, accepted: readonly number[], file: string | null = null) {
    const url = this.props.uri.replace(/\/*$/, '') + path.split('/').map(encodeURIComponent).join('/');
    const response = await this.#requestWithLogin(method, url, file);
    if (accepted.includes(response.status)) return response;
    await response.cancel();
    throw new HttpFailure('bad-status', rejectionText(method, response.status), response.status);
  }

  /** A digest is valid for one URL, so credentials go to the redirect target, but never to another origin. */
  async #requestWithLogin(method: string, url: string, file: string | null): Promise<HttpResponse> {
    let response = await this.#request(method, url, file);
    const tried = new Set<string>();
    while (response.status === 401 && !tried.has(response.url) && tried.size < maxLoginAttempts) {
      if (new URL(response.url).origin !== new URL(url).origin) break;
      this.#challenge = chooseChallenge(
        response.headers.flatMap(([name, value]) => (name === 'www-authenticate' ? value : [])),
      );
      this.#nonceCount = 0;
      if (!this.#challenge) break;
      tried.add(response.url);
      await response.cancel();
      response = await this.#request(method, response.url, file);
    }
    return response;
  }

  #request(method: string, url: string, bodyFile: string | null): Promise<HttpResponse> {
    const headers: [string, string][] = [
      ['Accept-Charset', 'utf-8'],
      ['Content-Type', 'text/xml'],
    ];
    if (this.#challenge)
      headers.push([
        'Authorization',
        authorization(this.#challenge, this.props, { method, url }, ++this.#nonceCount),
      ]);
    return this.http.send({ method, url, headers, bodyFile, timeouts });
  }
}

function rejectionText(method: string, status: number): string {
  const texts = currentAppLocalizations();
  if (status === 401) return texts.webDAVLoginRefused;
  if (status === 404 && method === 'GET') return texts.webDAVNoBackup;
  return texts.webDAVRefused(`${method} ${status}`);
}
