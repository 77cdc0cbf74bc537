/** From the name of an entry in the archive to the name that cards know the file by. */
export type MediaList = Map<string, string>;

/** Older decks have a JSON object. One that can't be read is an empty list. */
export function jsonMediaList(bytes: Uint8Array): MediaList {
  try {
    const list: unknown = JSON.parse(new TextDecoder().decode(bytes));
    if (typeof list !== 'object' || list === null || Array.isArray(list)) return new Map();
    return new Map(
      Object.entries(list).filter(
        (entry): entry is [string, string] => typeof entry[1] === 'string',
      ),
    );
  } catch {
    return new Map();
  }
}

/** Newer ones have a protobuf message: the file at place 3 of it is the entry "3". */
export function protobufMediaList(bytes: Uint8Array): MediaList {
  const files = messagesIn(bytes, 1);
  return new Map(
    files.map((file, place) => [
      String(place),
      new TextDecoder().decode(messagesIn(file, 1).at(-1) ?? new Uint8Array()),
    ]),
  );
}

/** The contents of a message's length-delimited fields of this number. */
function messagesIn(bytes: Uint8Array, wanted: number): Uint8Array[] {
  const found: Uint8Array[] = [];
  let at = 0;
  while (at < bytes.length) {
    const tag = readVarint();
    const wireType = tag % 8;
    const isDelimited = wireType === 2;
    const length = isDelimited ? readVarint() : { 0: 0, 1: 8, 5: 4 }[wireType];
    if (length === undefined) throw new Error(`unsupported wire type ${wireType}`);
    if (wireType === 0) readVarint();
    if (at + length > bytes.length) throw new Error('field past end');
    if (isDelimited && Math.floor(tag / 8) === wanted) found.push(bytes.subarray(at, at + length));
    at += length;
  }
  return found;

  /** Groups of seven bits, the lowest first. */
  function readVarint(): number {
    let value = 0;
    for (let group = 0; group < 8; group++) {
      const byte = bytes[at++];
      if (byte === undefined) throw new Error('varint past end');
      value += (byte & 0x7f) * 2 ** (7 * group);
      if (byte < 0x80) return value;
    }
    throw new Error('varint too long');
  }
}
