/** Preloaded by test hosts: only localhost and IP addresses resolve, which keeps tests off the internet. */
const dns = require('node:dns');
const { syncBuiltinESMExports } = require('node:module');
const { isIP } = require('node:net');

const isKnown = (name) => name === 'localhost' || isIP(name);
const notFound = (name) => Object.assign(new Error(`getaddrinfo ENOTFOUND ${name}`), { code: 'ENOTFOUND' });

const { lookup } = dns;
dns.lookup = (name, ...rest) =>
  isKnown(name) ? lookup(name, ...rest) : process.nextTick(rest.at(-1), notFound(name));

const promised = dns.promises.lookup;
dns.promises.lookup = (name, options) =>
  isKnown(name) ? promised(name, options) : Promise.reject(notFound(name));

syncBuiltinESMExports();
