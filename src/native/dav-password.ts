/** The password of the WebDAV server. It lies in the phone's secure storage, and never in the settings document. */
import { bridge } from '../../bridge/client.ts';
import type { Config, DAVProps } from '../models/settings.ts';

const key = 'davPassword';

/** Stands before the password, so that it is never sent to a server that it was not entered for. */
const accountOf = ({ uri, user }: DAVProps) => `${JSON.stringify([uri, user])}\n`;

/** Without a server, or without a password, the stored one is deleted. */
export async function storeDavPassword(props: DAVProps | null): Promise<void> {
  if (props?.password) await bridge.call('secret.write', key, accountOf(props) + props.password);
  else if ((await readEntry()) !== null) await bridge.call('secret.write', key, null);
}

/** Fills in the stored password, if it is the one of this server and user. */
export async function withDavPassword(config: Config): Promise<Config> {
  const { davProps } = config;
  if (!davProps || davProps.password) return config;
  const entry = await readEntry();
  const account = accountOf(davProps);
  if (!entry?.startsWith(account)) return config;
  return { ...config, davProps: { ...davProps, password: entry.slice(account.length) } };
}

const readEntry = () => bridge.call('secret.read', key).catch(() => null);
