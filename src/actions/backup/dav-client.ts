/** The WebDAV server that keeps backups: test it, upload, download. */
import { bridge } from '../../../bridge/client.ts';
import { HttpLimits } from '../../../bridge/contract.ts';
import { appPath } from '../../common/app-path.ts';
import { HttpFailure, type Http, type HttpResponse } from '../../common/http/http.ts';
import { currentAppLocalizations } from '../../l10n/localizations.ts';
import type { DAVProps } from '../../models/settings.ts';
import { authorization, chooseChallenge, type Challenge } from './http-login.ts';

const folder = '/Lumvane/';
const limits = HttpLimits({ connect: 8000, send: 60_000, silence: 60_000 });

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
    return folder + this.props.fileName;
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
    await answer.saveTo(appPath.backup);
  }

  /** 405: it is there already. */
  #makeFolder = () => this.#order('MKCOL', folder, [201, 405]);

  async #order(method: string, path: string, accepted: readonly number[], file?: string): Promise<void> {
    await (await this.#send(method, path, accepted, file)).cancel();
  }

  async #send(method: string, path: string, accepted: readonly number[], file: string | null = null) {
    let answer = await this.#request(method, path, file);
    if (answer.status === 401) {
      this.#challenge = chooseChallenge(
        answer.headers.flatMap(([name, value]) => (name === 'www-authenticate' ? value : [])),
      );
      this.#answered = 0;
      if (this.#challenge) {
        await answer.cancel();
        answer = await this.#request(method, path, file);
      }
    }
    if (accepted.includes(answer.status)) return answer;
    await answer.cancel();
    throw new HttpFailure('bad-status', refusalText(method, answer.status), answer.status);
  }

  #request(method: string, path: string, bodyFile: string | null): Promise<HttpResponse> {
    const url = this.props.uri.replace(/\/*$/, '') + path.split('/').map(encodeURIComponent).join('/');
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
