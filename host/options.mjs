/** The options of `npm start`. Plain JavaScript, because the command checks them before it installs and builds anything. */
import { parseArgs } from 'node:util';

const usage = `
npm start -- [OPTION …]

  --base         the base app, for profiles of your own
  --brand FILE   your own brand; docs/branding.md describes the file
  --home DIR     another data folder
  --port N       another port than 7447
`;

/** Ends the process with an explanation when an option is wrong, or when it asks for help. */
export function readOptions(args) {
  try {
    // Empty for `--home=` and for `--no-base`.
    const kept = ['base', 'brand', 'home', 'port'].find((name) => `npm_config_${name}` in process.env);
    if (kept) throw new TypeError(`npm has kept --${kept} for itself, because no -- stands before it.`);
    const { values } = parseArgs({
      args,
      options: {
        help: { type: 'boolean', short: 'h', default: false },
        base: { type: 'boolean', default: false },
        brand: { type: 'string' },
        home: { type: 'string' },
        port: { type: 'string', default: '7447' },
        // For the start command: the process with which the host ends.
        parent: { type: 'string', default: String(process.ppid) },
        // For tests.
        page: { type: 'string' },
        origin: { type: 'string', multiple: true, default: [] },
      },
    });
    const port = Number(values.port);
    if (!/^\d+$/.test(values.port) || port > 65_535)
      throw new TypeError(`--port ${values.port} is not a port.`);
    // As when a variable is not set in `--home "$DIR"`.
    if (values.home === '') throw new TypeError('--home needs a folder.');
    if (!values.help) return { ...values, port };
    console.log(usage);
    process.exit(0);
  } catch (error) {
    // The first sentence; Node's others explain how to pass such a word as a positional argument.
    console.error(`${/^.*?(?:\.(?=\s|$)|$)/.exec(error.message)[0]}\n${usage}`);
    process.exit(1);
  }
}
