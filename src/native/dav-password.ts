/** The WebDAV password. It is kept in the host's secure storage, never in the settings document. */
import { bridge } from '../../bridge/client.ts';
import type { Config, DAVProps } from '../models/settings.ts';

const key = 'davPassword';

/** Stored as a prefix of the password, so that it is never sent to a server it was not entered for. */
const accountOf = ({ uri, user }: DAVProps) => `${JSON.stringify([uri, user])}\n`;

/** Deletes the stored password if there is no server or no password. */
export async function storeDavPassword(props: DAVProps | null): Promise<void> {
  if (props?.password) await bridge.call('secret.write', key, accountOf(props) + props.password);
  else if ((await readEntry()) !== null) await bridge.call('secret.write', key, null);
}

/** Fills in the stored password, if it belongs to this server and user. */
export async function withDavPassword(config: Config): Promise<Config> {
  const { davProps } = config;
  if (!davProps || davProps.password) return config;
  const entry = await readEntry();
  const account = accountOf(davProps);
  if (!entry?.startsWith(account)) return config;
  return { ...config, davProps: { ...davProps, password: entry.slice(account.length) } };
}

const readEntry = () => bridge.call('secret.read', key).catch(() => null);
