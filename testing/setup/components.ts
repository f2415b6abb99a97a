import { beforeEach } from 'vitest';
import { cleanup } from 'vitest-browser-react';
import { waitingMessages } from '../../src/navigation/messages.ts';
import { rootNavigator } from '../../src/navigation/navigator.ts';

beforeEach(async () => {
  // The library registers this itself, but only in the first file that a worker runs.
  await cleanup();
  // What earlier tests left open is dropped, not answered: the work that waits for it belongs to an app that is gone.
  waitingMessages.questions.items.set([]);
  waitingMessages.notices.items.set([]);
  rootNavigator.routes.set([]);
});
