/**
 * The bridge's message format. A text frame is JSON in which `{"$int": "123"}` encodes a 64-bit integer. A
 * binary frame consists of the length of its JSON, the JSON, and a tail of raw bytes. `{"$bytes": [start,
 * end]}` refers to a byte array in the tail, and `{"$text": [start, end]}` to a long string.
 */
export type Frame = string | Uint8Array<ArrayBuffer>;

const longText = 10_000;
const utf8 = new TextEncoder();
/**
 * By default a decoder strips a leading byte order mark, which would alter a string that begins
 * with one.
 */
const fromUtf8 = new TextDecoder('utf-8', { ignoreBOM: true });

export function encode(message: object): Frame {
  const tail: Uint8Array[] = [];
  let length = 0;
  // Returns the range that the bytes take up in the tail. The start is read before `length` grows,
  // so three bytes followed by one give `[0, 3]` and `[3, 4]`.
  const append = (bytes: Uint8Array) => {
    tail.push(bytes);
    return [length, (length += bytes.length)];
  };
  const json = JSON.stringify(toWire(message, append));
  if (tail.length === 0) return json;

  // The length prefix is four bytes, little-endian. For `{ a: new Uint8Array([1, 2, 3]) }` the
  // JSON is `{"a":{"$bytes":[0,3]}}`, 22 bytes, so the frame has 4 + 22 + 3 = 29.
  const head = utf8.encode(json);
  const frame = new Uint8Array(4 + head.length + length);
  new DataView(frame.buffer).setUint32(0, head.length, true);
  frame.set(head, 4);
  let at = 4 + head.length;
  for (const bytes of tail) {
    frame.set(bytes, at);
    at += bytes.length;
  }
  return frame;
}

/** Returns the same value if nothing in it needs converting, so that plain data is not copied. */
function toWire(value: unknown, append: (bytes: Uint8Array) => number[]): unknown {
  if (typeof value === 'bigint') return { $int: String(value) };
  // UTF-8 cannot represent half a surrogate pair, and the encoder would replace it. Such a string
  // stays in the JSON, where it is escaped.
  if (typeof value === 'string')
    return value.length >= longText && value.isWellFormed() ? { $text: append(utf8.encode(value)) } : value;
  if (typeof value !== 'object' || value === null) return value;
  // Must precede the prototype check below, which would reject a byte array.
  if (value instanceof Uint8Array) return { $bytes: append(value) };
  if (Array.isArray(value)) {
    let copy: unknown[] | undefined;
    for (let i = 0; i < value.length; i++) {
      const part = toWire(value[i], append);
      if (part !== value[i]) (copy ??= value.slice())[i] = part;
    }
    return copy ?? value;
  }
  // Without this check, `JSON.stringify` would silently turn a Map into `{}` and a Date into a
  // string.
  const form = Object.getPrototypeOf(value) as unknown;
  if (form !== Object.prototype && form !== null)
    throw new TypeError(`A ${value.constructor.name} cannot cross the bridge`);
  return objectToWire(value, append);
}

function objectToWire(value: object, append: (bytes: Uint8Array) => number[]): object {
  const parts = value as Readonly<Record<string, unknown>>;
  const keys = Object.keys(value);
  let copy: [string, unknown][] | undefined;
  // A key's leading `$` is doubled, so a message's own `$int` travels as `$$int` and is not taken
  // for a marker. The copy starts at the first difference: if only `b` of `a`, `b`, `c` changes,
  // `a` is copied then, and `b` and `c` are pushed.
  for (const [i, key] of keys.entries()) {
    const wire = toWire(parts[key], append);
    const name = key.startsWith('$') ? `$${key}` : key;
    if (wire !== parts[key] || name !== key)
      copy ??= keys.slice(0, i).map((before) => [before, parts[before]]);
    copy?.push([name, wire]);
  }
  // `Object.fromEntries` defines own properties, so a `__proto__` key stays data instead of
  // setting the prototype.
  return copy ? Object.fromEntries(copy) : value;
}

export function decode(frame: string | Uint8Array): unknown {
  if (typeof frame === 'string') return fromWire(frame, new Uint8Array());
  // The frame may be a view into a larger buffer, so reading must start at its own offset.
  const length = new DataView(frame.buffer, frame.byteOffset).getUint32(0, true);
  return fromWire(fromUtf8.decode(frame.subarray(4, 4 + length)), frame.subarray(4 + length));
}

function fromWire(json: string, tail: Uint8Array): unknown {
  const value = JSON.parse(json) as unknown;
  // Markers and escaped keys all put `"$` into the JSON. Without it there is nothing to revive,
  // and the walk is skipped. A string value that starts with `$` merely causes a walk that changes
  // nothing.
  return json.includes('"$') ? revive(value, tail) : value;
}

function revive(value: unknown, tail: Uint8Array): unknown {
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) {
    for (let i = 0; i < value.length; i++) value[i] = revive(value[i], tail);
    return value;
  }
  const entries = Object.entries(value);
  // A marker is an object's only key. Other keys lose one `$`, which undoes the doubling in
  // `objectToWire`.
  if (entries.length === 1) {
    const [key, part] = entries[0] as [string, unknown];
    if (key === '$int') return BigInt(part as string);
    // Copies the bytes, so the result does not share memory with the frame.
    if (key === '$bytes') return new Uint8Array(tail.subarray(...(part as [number, number])));
    if (key === '$text') return fromUtf8.decode(tail.subarray(...(part as [number, number])));
  }
  return Object.fromEntries(
    entries.map(([key, part]) => [key.startsWith('$') ? key.slice(1) : key, revive(part, tail)]),
  );
}
