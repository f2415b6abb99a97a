/** The channel of the support-chat client. The simulated device has no chat window: it only stores the chat's data. */
import { randomUUID } from 'node:crypto';
import { BridgeError } from '../../bridge/contract.ts';
import { record, text } from '../../values/record.ts';
import type { Channel } from './channels.ts';

const Configuration = record('ChatConfiguration', { websiteId: text });
const Fact = record('ChatFact', { key: text, value: text });

export function supportChat(sendEvent: (method: string, argument: unknown) => void) {
  const facts = new Map<string, string>();
  let sessionId: string | null = null;
  let hasListener = false;

  const channel: Channel = {
    openCrispChat(argument) {
      Configuration.read(argument);
      // A session starts with the first open and keeps its id on later ones; after a reset the
      // next open makes a new id.
      sessionId ??= `session_${randomUUID()}`;
      // Sent on each open, not just when a session starts, but an open that precedes registration
      // is not reported later.
      if (hasListener) sendEvent('onCrispEvent', { type: 'sessionLoaded' });
    },
    resetCrispChatSession() {
      sessionId = null;
      facts.clear();
    },
    getSessionIdentifier: requireSession,
    setSessionString(argument) {
      // The argument is checked before the session, so a malformed one is reported as such even
      // when no session exists.
      const { key, value } = Fact.read(argument);
      requireSession();
      facts.set(key, value);
    },
    registerCrispEventListener: () => void (hasListener = true),
    unregisterCrispEventListener: () => void (hasListener = false),
  };

  function requireSession(): string {
    if (sessionId === null) throw new BridgeError('failed', 'NO_SESSION');
    return sessionId;
  }

  // This is a live view of the map, so a reset must empty it in place rather than replace it.
  return { channel, facts: facts as ReadonlyMap<string, string> };
}
