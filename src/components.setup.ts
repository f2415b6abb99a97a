import { beforeEach } from 'vitest';
import { cleanup } from 'vitest-browser-react';

// The library registers this itself, but only in the first file that a worker runs.
beforeEach(() => cleanup());
