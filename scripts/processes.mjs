/** Runs other programs, and stops them together with this process. */
import { spawn } from 'node:child_process';

const children = new Set();
let isStopping = false;

/** Resolves with the exit code. A quiet program's output is printed only if it fails. */
export function run(program, words, { isQuiet = false, env = {} } = {}) {
  return new Promise((done) => {
    const child = spawn(program, words, {
      stdio: isQuiet ? ['ignore', 'pipe', 'pipe'] : 'inherit',
      env: { ...process.env, ...env },
      // On Windows npm is a batch file, which only a shell can run.
      shell: program === 'npm' && process.platform === 'win32',
    });
    children.add(child);
    let output = '';
    child.stdout?.on('data', (data) => (output += data));
    child.stderr?.on('data', (data) => (output += data));
    child.on('close', (code) => {
      children.delete(child);
      if (isStopping) return exitWhenDone();
      if (code !== 0 && isQuiet) process.stdout.write(output);
      done(code ?? 1);
    });
  });
}

function stop() {
  isStopping = true;
  for (const child of children) child.kill();
  // npm would first finish the step in hand, which can take half a minute.
  setTimeout(() => children.forEach((child) => child.kill('SIGKILL')), 3000);
  exitWhenDone();
}

function exitWhenDone() {
  if (children.size === 0) process.exit(130);
}

for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, stop);
// Killing npm leaves its children running, so stop when the parent is gone.
const parent = process.ppid;
setInterval(() => process.ppid !== parent && stop(), 500).unref();
