/** Helpers for unvalidated JSON. */
import { writeJson } from '../../../values/exact-json.ts';

export type JsonObject = Readonly<Record<string, unknown>>;

export const isObject = (json: unknown): json is JsonObject =>
  typeof json === 'object' && json !== null && !Array.isArray(json);

/** Formats a value for use in a message. */
export const shown = (json: unknown): string => (typeof json === 'string' ? json : writeJson(json));
