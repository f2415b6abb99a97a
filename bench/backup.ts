/** Memory of the page while it makes a backup of 200 profiles with 100 MB. */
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
const profileSize = 500_000;

export async function backupFigures(): Promise<Figure[]> {
  const host = await connectHost();
  try {
    await runTask('backup', '{}'); // loads and compiles what it needs
    await storeProfiles();
    const megabytes = await highestMemory(() => runTask('backup', '{}'));
    return [{ name: 'memory while 100 MB are backed up, in MB', value: megabytes, bound: 64 }];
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
    while (text.length < profileSize)
      text += `  - {name: "HK ${random()}", type: ss, server: ${random()}.example.org, password: "${random()}"}\n`;
    await bridge.call('file.write', appPath.profile(id), text);
  }
}

/** The most that the work adds to the memory in use, with what is not yet collected. */
async function highestMemory(work: () => Promise<unknown>): Promise<number> {
  setFlagsFromString('--expose-gc');
  (runInNewContext('gc') as () => void)();
  const used = () => {
    const { heapUsed, external } = process.memoryUsage();
    return heapUsed + external;
  };
  const before = used();
  let most = before;
  const timer = setInterval(() => (most = Math.max(most, used())), 2);
  await work();
  clearInterval(timer);
  return (most - before) / 1024 ** 2;
}
