/** A subscription of 5000 proxies, 200 groups and 20,000 rules. */
export function largeProfile() {
  // Groups and proxies share these names. Group 3 takes numbers 75 to 99, and 200 groups of 25
  // cover each proxy exactly once. The rules go round the groups, which gives each group 100 of
  // them.
  const names = Array.from({ length: 5000 }, (_, i) => `🇭🇰 Hong Kong ${i}`);
  return {
    proxies: names.map((name, i) => ({
      name,
      type: 'ss',
      server: `node${i}.example.org`,
      port: 1000 + i,
      cipher: 'aes-128-gcm',
      password: `password-${i}`,
      udp: true,
    })),
    'proxy-groups': Array.from({ length: 200 }, (_, i) => ({
      name: `Group ${i}`,
      type: i % 2 ? 'select' : 'url-test',
      url: 'https://example.org/generate_204',
      interval: 300,
      proxies: names.slice(i * 25, i * 25 + 25),
    })),
    rules: Array.from({ length: 20_000 }, (_, i) => `DOMAIN-SUFFIX,site${i}.example.com,Group ${i % 200}`),
  };
}
