/** Runs the npm commands of this project. This file must work on old versions of Node, to name the one that is needed. */
const [major, minor] = process.versions.node.split('.').map(Number);

// As in package.json. With others, npm leaves out packages that the build needs.
if (major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19))
  void import('./commands.mjs').then(({ runCommand }) => runCommand(process.argv.slice(2)));
else {
  console.error(`Lumvane needs Node.js 20.19, or 22.12 or newer. This is ${process.version}.`);
  process.exitCode = 1;
}
