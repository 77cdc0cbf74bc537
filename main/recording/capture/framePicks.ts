// What was recognised in a picture, and which of it belongs to the point that was clicked. The
// recogniser counts from the lower left corner, everybody else from the upper left.

export interface Box {
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface RecognisedLine extends Box {
  text: string;
  confidence: number;
}

const LEAST_CONFIDENCE = 0.5;
/** As parts of the picture's height and width. */
const BELOW_BAND = 0.38;
const LEFT_REACH = 0.42;
const RIGHT_REACH = 0.08;
const SIDEWAYS_WEIGHT = 0.4;
const NEAREST_REACH = 0.2;
const MOST_NAME_WORDS = 4;

/** What meeting programs write on their buttons. */
const NON_NAME = new Set(
  `chat people personer react reager raise hev view visning apps apper more mer camera kamera mic
  microphone mikrofon share dele leave forlat rooms rom notes notater control kontroller record
  recording mute unmute present presenter speaker gallery breakout reactions meeting mote møte
  participants deltakere live whiteboard powerpoint excel`.split(/\s+/),
);

/** A video call prints a participant's name just below the face. */
export function pickNameFromOcr(lines: RecognisedLine[], x: number, y: number): string | null {
  let best = { score: Number.POSITIVE_INFINITY, text: null as string | null };
  for (const { text, confidence, ...line } of lines) {
    const below = 1 - line.y - line.h / 2 - y;
    const right = line.x - x;
    const isNear = below > 0 && below <= BELOW_BAND && right <= RIGHT_REACH && right >= -LEFT_REACH;
    if (!isNear || confidence < LEAST_CONFIDENCE || looksLikeChrome(text)) continue;
    const score = below + SIDEWAYS_WEIGHT * Math.abs(right);
    if (score < best.score) best = { score, text };
  }
  return best.text === null ? null : cleanName(best.text);
}

function looksLikeChrome(text: string): boolean {
  const words = text.trim().toLowerCase().split(/\s+/);
  return (
    text.trim().length < 2 || !/[a-zæøå]/i.test(text) || words.every((word) => NON_NAME.has(word))
  );
}

/** "Tavi Roon (Host)" is "Tavi Roon". */
function cleanName(text: string): string {
  const names = text
    .trim()
    .split(/\s+/)
    .filter((word) => /^\p{Lu}[\p{L}'’.-]*$/u.test(word) && !NON_NAME.has(word.toLowerCase()));
  return names.slice(0, MOST_NAME_WORDS).join(' ') || text.trim();
}

/** The smallest person around the point, else one that stands close by. */
export function pickBoxAt(people: Box[], x: number, y: number): Box | null {
  const boxes = people.map((box) => ({ ...box, y: 1 - box.y - box.h }));
  const around = boxes.filter(
    (box) => x >= box.x && x <= box.x + box.w && y >= box.y && y <= box.y + box.h,
  );
  const area = ({ w, h }: Box) => w * h;
  if (around.length > 0) return around.reduce((a, b) => (area(b) < area(a) ? b : a));
  const distance = (box: Box) => Math.hypot(box.x + box.w / 2 - x, box.y + box.h / 2 - y);
  const [nearest] = boxes.sort((a, b) => distance(a) - distance(b));
  return nearest && distance(nearest) < NEAREST_REACH ? nearest : null;
}
