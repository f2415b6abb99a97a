import { beforeEach } from 'vitest';
import { page } from 'vitest/browser';
import { cleanup } from 'vitest-browser-react';
import { waitingMessages } from '../../src/navigation/messages.ts';
import { rootNavigator } from '../../src/navigation/navigator.ts';

beforeEach(async () => {
  // The library registers this itself, but only in the first file that a worker runs.
  await cleanup();
  // Drop what earlier tests left open without resolving it: the code awaiting it belongs to a finished test.
  waitingMessages.questions.items.set([]);
  waitingMessages.notices.items.set([]);
  rootNavigator.routes.set([]);
  // The files of a worker share one frame, which an earlier test may have resized.
  await page.viewport(400, 800);
});
