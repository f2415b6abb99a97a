/** Runs the npm commands of this project. This file must work on old versions of Node, to name the one that is needed. */
const { engines } = require('../package.json');

const [needed, current] = [engines.node, process.versions.node].map((text) => text.match(/\d+/g).map(Number));

if (current[0] > needed[0] || (current[0] === needed[0] && current[1] >= needed[1]))
  void import('./commands.mjs').then(({ runCommand }) => runCommand(process.argv.slice(2)));
else {
  console.error(`Lumvane needs Node.js ${needed.join('.')} or newer. This is ${process.version}.`);
  process.exitCode = 1;
}
