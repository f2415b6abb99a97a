/** Where the core runs: reads the actions that the host hands over, and answers them in any order. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { parentPort, workerData } from 'node:worker_threads';
import { writeJson } from '../../values/exact-json.ts';
import { coreActions } from './actions.ts';
import { Core, type Report } from './core.ts';
import type { CoreAction, FromThread, StartData, ToThread } from './thread-messages.ts';

const host = parentPort!;
const { phoneFolder, place, isLogWanted } = workerData as StartData;
const send = (message: FromThread) => host.postMessage(message);

const tell: Report = (type, data) =>
  send({ event: writeJson({ method: 'message', id: '', code: 0, data: { type, data } }) });
const core = new Core(place, tell, programOf);
core.log.isWanted = isLogWanted;

/** No program of this computer belongs to a package of the phone, so callers say by their name which one they are. */
async function programOf(user: string): Promise<string> {
  try {
    const phone = JSON.parse(await readFile(join(phoneFolder, 'phone.json'), 'utf8')) as {
      packages?: { packageName: string }[];
    };
    return phone.packages?.some(({ packageName }) => packageName === user) ? user : '';
  } catch {
    return '';
  }
}

const actions = coreActions(core, (isWanted) => {
  core.log.isWanted = isWanted;
  send({ isLogWanted: isWanted });
});

async function answer({ id, action }: ToThread): Promise<void> {
  send({ id, answer: await run(action) });
}

async function run(request: CoreAction): Promise<string> {
  const action = Object.hasOwn(actions, request.method) ? actions[request.method] : undefined;
  const { data, code = 0 } = action ? await action(request.data) : { data: null, code: -1 };
  const { method, id } = request;
  try {
    return writeJson({ method, data, id, code });
  } catch {
    // YAML can say what JSON cannot, such as a list that holds itself.
    return writeJson({ method, data: 'this configuration cannot be handed over', id, code: -1 });
  }
}

host.on('message', (message: ToThread) => void answer(message));
send({ isReady: true });
