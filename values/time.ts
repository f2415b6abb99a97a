/** Timestamps and durations with microsecond precision, and their string forms. */

/** A timestamp. `utc` affects only formatting and equality: the same instant in local time is not equal. */
export interface DateTime {
  /** Microseconds since 1970-01-01 UTC. */
  readonly us: number;
  readonly utc: boolean;
}

export const now = (): DateTime => fromMilliseconds(Date.now());
export const fromMilliseconds = (ms: number, utc = false): DateTime => ({ us: Math.round(ms * 1000), utc });
export const fromSeconds = (seconds: number, utc = false): DateTime => ({ us: seconds * 1e6, utc });
export const toMilliseconds = (time: DateTime): number => Math.floor(time.us / 1000);
export const toDate = (time: DateTime): Date => new Date(toMilliseconds(time));

const pad = (value: number, width: number) => String(value).padStart(width, '0');

/** Year-month-day, hours:minutes:seconds.milliseconds; microseconds only when there are any; Z for UTC. */
export function isoText(time: DateTime, separator = 'T'): string {
  const date = toDate(time);
  const [year, month, day, hours, minutes, seconds, ms] = time.utc
    ? [
        date.getUTCFullYear(),
        date.getUTCMonth(),
        date.getUTCDate(),
        date.getUTCHours(),
        date.getUTCMinutes(),
        date.getUTCSeconds(),
        date.getUTCMilliseconds(),
      ]
    : [
        date.getFullYear(),
        date.getMonth(),
        date.getDate(),
        date.getHours(),
        date.getMinutes(),
        date.getSeconds(),
        date.getMilliseconds(),
      ];
  const us = time.us - toMilliseconds(time) * 1000;
  const clock = `${pad(hours, 2)}:${pad(minutes, 2)}:${pad(seconds, 2)}.${pad(ms, 3)}${us ? pad(us, 3) : ''}`;
  return `${pad(year, 4)}-${pad(month + 1, 2)}-${pad(day, 2)}${separator}${clock}${time.utc ? 'Z' : ''}`;
}

const pattern =
  /^(\d{4})-(\d\d)-(\d\d)(?:[T ](\d\d):(\d\d)(?::(\d\d)(?:[.,](\d+))?)?(?:\s?(Z|[+-]\d\d:?\d\d))?)?$/i;

/** Parses ISO 8601, as UTC if it has Z or an offset and as local time otherwise. Returns null if invalid. */
export function parseDateTime(text: string): DateTime | null {
  const match = pattern.exec(text);
  if (!match) return null;
  const [year, month, day, hours, minutes, seconds] = match.slice(1, 7).map((part) => Number(part ?? 0)) as [
    number,
    number,
    number,
    number,
    number,
    number,
  ];
  const zone = match[8];
  const fraction = Number((match[7] ?? '').padEnd(6, '0').slice(0, 6));
  const date = zone ? new Date(0) : new Date(2000, 0);
  // The setters, unlike the constructors, take years below 100 as they are.
  if (zone) {
    date.setUTCFullYear(year, month - 1, day);
    date.setUTCHours(hours, minutes - offsetMinutes(zone), seconds, 0);
  } else {
    date.setFullYear(year, month - 1, day);
    date.setHours(hours, minutes, seconds, 0);
  }
  return { us: date.getTime() * 1000 + fraction, utc: Boolean(zone) };
}

function offsetMinutes(zone: string): number {
  if (/^z$/i.test(zone)) return 0;
  const minutes = Number(zone.slice(1, 3)) * 60 + Number(zone.slice(-2));
  return zone.startsWith('-') ? -minutes : minutes;
}

/** Formats a duration in microseconds as hours:minutes:seconds.microseconds. */
export function spanText(us: number): string {
  const seconds = Math.floor(Math.abs(us) / 1e6);
  const clock = `${Math.floor(seconds / 3600)}:${pad(Math.floor(seconds / 60) % 60, 2)}:${pad(seconds % 60, 2)}`;
  return `${us < 0 ? '-' : ''}${clock}.${pad(Math.abs(us) % 1e6, 6)}`;
}
