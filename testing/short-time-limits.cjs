/** Preloaded by a test host to shorten the limits of `withTimeLimit`, which no fake timer can reach. */
const { Script } = require('node:vm');

/** Milliseconds; enough for harmless work on a busy machine. */
const timeout = 200;

Script.prototype.runInContext = new Proxy(Reflect.get(Script.prototype, 'runInContext'), {
  apply: (run, script, [context, options]) =>
    run.call(script, context, options?.timeout ? { ...options, timeout } : options),
});
