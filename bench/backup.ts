/** The page's memory use while it backs up 200 profiles of 100 MB in total. */
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { bridge } from '../bridge/client.ts';
import { connectHost } from '../testing/start-host.ts';
import { randomFrom } from '../testing/random.ts';
import { appPath } from '../src/common/app-path.ts';
import { profilesDao } from '../src/database/profiles-dao.ts';
import { newProfile } from '../src/models/profile.ts';
import { runTask } from '../src/tasks/run-task.ts';
import type { Figure } from './figure.ts';

const profileCount = 200;
/**
 * 200 profiles of 500,000 characters make the 100 MB in the figure's name.
 */
const profileSize = 500_000;

export async function backupFigures(): Promise<Figure[]> {
  const host = await connectHost();
  try {
    // This run finds no stored profiles yet, so what a first backup loads and allocates once is
    // already in the baseline of the measured run.
    await runTask('backup', '{}'); // warm-up
    await storeProfiles();
    const megabytes = await highestMemory(() => runTask('backup', '{}'));
    return [{ name: 'peak memory growth while backing up 100 MB, in MB', value: megabytes, bound: 64 }];
  } finally {
    await host.stop();
  }
}

async function storeProfiles(): Promise<void> {
  const random = randomFrom(1);
  const profiles = Array.from({ length: profileCount }, (_, i) => newProfile({ label: `Profile ${i}` }));
  await profilesDao.put(...profiles);
  for (const { id } of profiles) {
    let text = 'proxies:\n';
    // The length is checked before a line is added, so a text ends at the limit or less than one
    // line past it.
    while (text.length < profileSize)
      text += `  - {name: "HK ${random()}", type: ss, server: ${random()}.example.org, password: "${random()}"}\n`;
    await bridge.call('file.write', appPath.profile(id), text);
  }
}

/** The peak memory growth during the work, in megabytes, including uncollected garbage. */
async function highestMemory(work: () => Promise<unknown>): Promise<number> {
  // Setting the flag at run time adds no `gc` to the context that already exists. A context
  // created afterwards does get one, so the function is fetched from there.
  setFlagsFromString('--expose-gc');
  (runInNewContext('gc') as () => void)();
  const used = () => {
    const { heapUsed, external } = process.memoryUsage();
    // Buffers live outside V8's heap and count as `external`; `heapUsed` alone would miss them.
    return heapUsed + external;
  };
  const before = used();
  let most = before;
  // The timer fires only while the event loop is free, so a peak within a synchronous stretch
  // counts only if the memory is still held at the next sample.
  const timer = setInterval(() => (most = Math.max(most, used())), 2);
  await work();
  clearInterval(timer);
  return (most - before) / 1024 ** 2;
}
