/** Connections that have completed a request, for the next one: opening another takes two or three round trips. */
import type { Dispatcher } from 'undici';

/** In milliseconds. Most servers close theirs after five seconds or more, or announce that they do it sooner. */
const idleTime = 4000;

export interface Connection {
  /** Names the server and the way to it. */
  key: string;
  agent: Dispatcher;
}

const idle = new Set<Connection>();

export function takeConnection(key: string): Dispatcher | null {
  const found = [...idle].findLast((each) => each.key === key);
  if (!found) return null;
  idle.delete(found);
  return found.agent;
}

export function keepConnection(connection: Connection): void {
  idle.add(connection);
  const close = () => {
    if (idle.delete(connection)) void connection.agent.destroy().catch(() => {});
  };
  setTimeout(close, idleTime).unref();
}
