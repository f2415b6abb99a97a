/** The WebDAV server that keeps backups: test it, upload, download. */
import { bridge } from '../../../bridge/client.ts';
import { HttpLimits } from '../../../bridge/contract.ts';
import { appPath } from '../../common/app-path.ts';
import { HttpFailure, type Http, type HttpResponse } from '../../common/http/http.ts';
import { currentAppLocalizations } from '../../l10n/localizations.ts';
import type { DAVProps } from '../../models/settings.ts';
import { largestBackup } from '../../tasks/backup/archive-format.ts';
import { authorization, chooseChallenge, type Challenge } from './http-login.ts';

const folder = '/Lumvane/';
const limits = HttpLimits({ connect: 8000, send: 60_000, silence: 60_000 });

/** A request is repeated for the first challenge, and then once for each redirect that asks again. */
const maxLoginAttempts = 4;

/** The name can also come from a restored archive. */
export const leavesBackupFolder = (fileName: string) => fileName.split(/[/\\]/).includes('..');

export class DAVClient {
  /** The server's latest question for the login, and how often it was answered. */
  #challenge: Challenge | null = null;
  #answered = 0;

  /** Nothing is sent yet. */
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

  /** Puts the archive where a restore looks for it, once it is complete. */
  async downloadBackup(): Promise<void> {
    await this.#makeFolder();
    const answer = await this.#send('GET', this.backupFilePath, [200]);
    await answer.saveTo(appPath.backup, { maxBytes: largestBackup });
  }

  /** 405: it is there already. */
  #makeFolder = () => this.#order('MKCOL', folder, [201, 405]);

  async #order(method: string, path: string, accepted: readonly number[], file?: string): Promise<void> {
    await (await this.#send(method, path, accepted, file)).cancel();
  }

  async #send(method: string, path: string, accepted: readonly number[], file: string | null = null) {
    const url = this.props.uri.replace(/\/*$/, '') + path.split('/').map(encodeURIComponent).join('/');
    const answer = await this.#requestWithLogin(method, url, file);
    if (accepted.includes(answer.status)) return answer;
    await answer.cancel();
    throw new HttpFailure('bad-status', refusalText(method, answer.status), answer.status);
  }

  /** A digest is valid for one URL, so the login goes to where the redirects ended, but never to another server. */
  async #requestWithLogin(method: string, url: string, file: string | null): Promise<HttpResponse> {
    let response = await this.#request(method, url, file);
    const tried = new Set<string>();
    while (response.status === 401 && !tried.has(response.url) && tried.size < maxLoginAttempts) {
      if (new URL(response.url).origin !== new URL(url).origin) break;
      this.#challenge = chooseChallenge(
        response.headers.flatMap(([name, value]) => (name === 'www-authenticate' ? value : [])),
      );
      this.#answered = 0;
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
        authorization(this.#challenge, this.props, { method, url }, ++this.#answered),
      ]);
    return this.http.send({ method, url, headers, bodyFile, limits });
  }
}

function refusalText(method: string, status: number): string {
  const texts = currentAppLocalizations();
  if (status === 401) return texts.webDAVLoginRefused;
  if (status === 404 && method === 'GET') return texts.webDAVNoBackup;
  return texts.webDAVRefused(`${method} ${status}`);
}
