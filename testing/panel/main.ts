/** Runs a panel by hand: `node dist/panel/main.js [PORT]`. */
import { emailCode } from '../../sample/data.ts';
import { startPanel } from './start-panel.ts';

/**
 * Without an argument the port is 0, so the one in use is known only from the URL printed next.
 */
const panel = await startPanel({ port: Number(process.argv[2] ?? 0) });
console.log(`The panel runs at ${panel.url}`);
for (const { email, password } of panel.data.accounts) console.log(`Sign in as ${email} with "${password}"`);
console.log(`The code of every e-mail is ${emailCode}`);
