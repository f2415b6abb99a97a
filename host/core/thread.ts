/** Entry point of the core's thread: runs the host's actions concurrently and responds in any order. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { parentPort, workerData } from 'node:worker_threads';
import { writeJson } from '../../values/exact-json.ts';
import { coreActions } from './actions.ts';
import { Core, type Report } from './core.ts';
import type { CoreAction, FromThread, StartData, ToThread } from './thread-messages.ts';

const host = parentPort!;
const { dataFolder, place, isLogWanted } = workerData as StartData;
const send = (message: FromThread) => host.postMessage(message);

const emit: Report = (type, data) =>
  send({ event: writeJson({ method: 'message', id: '', code: 0, data: { type, data } }) });
const core = new Core(place, emit, programOf);
core.log.isWanted = isLogWanted;

/** Local processes belong to no device package, so a client names its package as the proxy user name. */
async function programOf(user: string): Promise<string> {
  try {
    const phone = JSON.parse(await readFile(join(dataFolder, 'phone.json'), 'utf8')) as {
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

async function respond({ id, action }: ToThread): Promise<void> {
  send({ id, result: await run(action) });
}

async function run(request: CoreAction): Promise<string> {
  const action = Object.hasOwn(actions, request.method) ? actions[request.method] : undefined;
  const { data, code = 0 } = action ? await action(request.data) : { data: null, code: -1 };
  const { method, id } = request;
  try {
    return writeJson({ method, data, id, code });
  } catch {
    // YAML can express what JSON cannot, such as a list that contains itself.
    return writeJson({ method, data: 'this configuration cannot be handed over', id, code: -1 });
  }
}

// An uncaught error comes from one odd connection, so the others can go on.
process.on('uncaughtException', (error) => core.log.write('warning', `Unexpected error: ${error.stack}`));

host.on('message', (message: ToThread) => void respond(message));
send({ isReady: true });
