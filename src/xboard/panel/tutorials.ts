/** The tutorial list and each tutorial, for signed-in users. */
import { atomFamily } from 'jotai-family';
import { withTimeout } from '../../common/timing.ts';
import { accountValue } from './account-value.ts';
import { failure } from './results.ts';
import { xboardServiceProvider } from './xboard-service.ts';

const listTimeout = 20_000;
/**
 * With `neverSent` false, this failure does not claim that the panel never saw the request.
 */
const timedOut = failure({
  $kind: 'XbNetwork',
  kind: 'timeout',
  message: '教程目录加载超时',
  neverSent: false,
});

export const tutorialsProvider = accountValue(
  async (get, isWanted) => {
    // A timeout does not stop the list call. Clearing this flag keeps it from trying further
    // endpoints once nobody waits.
    let isWaiting = true;
    const list = get(xboardServiceProvider).getTutorials(() => isWaiting && isWanted());
    const result = await withTimeout(list, () => timedOut, listTimeout);
    isWaiting = false;
    return result;
  },
  { retry: false },
);

/**
 * Bigint ids are compared by value, so `1n` always finds the same provider.
 */
export const tutorialDetailProvider = atomFamily((id: bigint) =>
  accountValue((get) => get(xboardServiceProvider).getTutorialDetail(id)),
);
