/** Preloaded by a test host: shortens the core's time limits, which no fake timer can reach, and lets it hang. */
const { syncBuiltinESMExports } = require('node:module');
const vm = require('node:vm');

/** Milliseconds; enough for harmless work on a busy machine. */
const timeout = 200;

vm.Script.prototype.runInContext = new Proxy(Reflect.get(vm.Script.prototype, 'runInContext'), {
  apply: (run, script, [context, options]) =>
    run.call(script, context, options?.timeout ? { ...options, timeout } : options),
});

/** The action `forceGc` calls this. */
vm.runInNewContext = () => {
  for (;;);
};
syncBuiltinESMExports();

/** The host checks every two seconds whether the core responds. */
const { setInterval } = globalThis;
globalThis.setInterval = (work, delay) => setInterval(work, delay === 2000 ? 500 : delay);
