import { host } from '../../bridge/client.ts';
import { timestampId } from './ids.ts';

const inHome = (path: string) => `${host.facts.home}/${path}`;

/** Paths of the app's files. Reading a path creates nothing. */
export const appPath = {
  get home() {
    return host.facts.home;
  },
  get config() {
    return inHome('config.yaml');
  },
  get database() {
    return inHome('database.sqlite');
  },
  /** The panel module's record of which profile belongs to which account. */
  get profileIndex() {
    return inHome('xboard_index.sqlite');
  },
  get backup() {
    return inHome('backup.zip');
  },
  /** Folder of the unpacked archive during a restore. */
  get restore() {
    return inHome('restore');
  },
  get profiles() {
    return inHome('profiles');
  },
  profile: (id: bigint) => inHome(`profiles/${id}.yaml`),
  /** Folder of the provider files of all profiles. */
  get providers() {
    return inHome('profiles/providers');
  },
  profileProviders: (id: bigint) => inHome(`profiles/providers/${id}`),
  get scripts() {
    return inHome('scripts');
  },
  script: (id: bigint) => inHome(`scripts/${id}.js`),
  /** Folder of downloaded icons. */
  get icons() {
    return inHome('icons');
  },
  /** Emptied when the host starts. */
  get temporary() {
    return inHome('temporary');
  },
  /** Returns a unique path on each call. */
  temporaryFile: () => inHome(`temporary/temp${timestampId()}`),
};
