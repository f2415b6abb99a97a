/** The state shared with the host's VPN service. */
import { bool, int, list, record, text, type Of } from '../../values/record.ts';
import { AccessControlProps } from './access-control.ts';
import { SetupParams } from './core-protocol.ts';

export const VpnOptions = record('VpnOptions', {
  enable: bool,
  port: int,
  ipv6: bool,
  dnsHijacking: bool,
  accessControlProps: AccessControlProps,
  allowBypass: bool,
  systemProxy: bool,
  bypassDomain: list(text),
  /** The name of a `TunStack`. */
  stack: text,
  routeAddress: list(text).or([]),
});
export type VpnOptions = Of<typeof VpnOptions>;

export const SharedState = record('SharedState', {
  setupParams: SetupParams.or(null),
  vpnOptions: VpnOptions,
  stopTip: text,
  startTip: text,
  currentProfileName: text,
  stopText: text,
  onlyStatisticsProxy: bool,
  crashlytics: bool,
});
export type SharedState = Of<typeof SharedState>;
