import { isObject, type JsonObject } from '../../panelkit/http/json.ts';

/** Null unless the value is the JSON text of an object. */
export function jsonObject(text: unknown): JsonObject | null {
  try {
    const value: unknown = typeof text === 'string' ? JSON.parse(text) : null;
    return isObject(value) ? value : null;
  } catch {
    return null;
  }
}
