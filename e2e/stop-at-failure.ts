import { beforeEach } from 'vitest';

/** For tests that each continue from the previous one: after a failure, all others would time out, which takes minutes. */
export const stopAtFailure = () =>
  beforeEach(({ skip, task }) => {
    const { tasks } = task.suite ?? task.file;
    skip(
      tasks.some(({ result }) => result?.state === 'fail'),
      'An earlier test failed',
    );
  });
