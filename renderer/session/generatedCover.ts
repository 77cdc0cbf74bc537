const WIDTH = 1280;
const HEIGHT = 720;
const PAD = Math.round(WIDTH * 0.08);
const TITLE_TOP = PAD + Math.round(HEIGHT * 0.12);
const LINE = 1.2;
const SMALLEST_TITLE = 24;

/** The title of a session and its date on a plain ground, as a PNG. */
export function renderGeneratedThumbnail(
  title: string,
  dateLabel: string,
  backgroundColor: string,
): string {
  const canvas = document.createElement('canvas');
  Object.assign(canvas, { width: WIDTH, height: HEIGHT });
  const context = canvas.getContext('2d');
  if (!context) return '';
  context.fillStyle = backgroundColor;
  context.fillRect(0, 0, WIDTH, HEIGHT);
  const ink = isDarkColor(backgroundColor) ? '255, 255, 255' : '15, 23, 42';
  context.textBaseline = 'top';

  let size = Math.round(HEIGHT * 0.11);
  const linesAt = (fontSize: number) => {
    context.font = `600 ${fontSize}px system-ui, sans-serif`;
    return wrapLines(title, (text) => context.measureText(text).width <= WIDTH - 2 * PAD);
  };
  while (size > SMALLEST_TITLE && linesAt(size).length * size * LINE > HEIGHT * 0.45) size -= 4;
  const lines = linesAt(size);
  context.fillStyle = `rgb(${ink}, 0.95)`;
  for (const [index, line] of lines.entries()) {
    context.fillText(line, PAD, TITLE_TOP + index * size * LINE);
  }

  const dateSize = Math.round(HEIGHT * 0.04);
  context.font = `400 ${dateSize}px ui-monospace, monospace`;
  context.fillStyle = `rgb(${ink}, 0.6)`;
  context.fillText(dateLabel, PAD, TITLE_TOP + lines.length * size * LINE + dateSize);
  return canvas.toDataURL('image/png');
}

/** What is no colour at all counts as dark. */
export function isDarkColor(hex: string): boolean {
  const digits = /^#?([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(hex.trim())?.[1];
  if (!digits) return true;
  const pairs = digits.length === 3 ? [...digits].map((one) => one + one) : digits.match(/../g)!;
  const [red = 0, green = 0, blue = 0] = pairs.map((pair) => Number.parseInt(pair, 16) / 255);
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue < 0.5;
}

/** As many words on a line as fit; a single one may be too long. */
export function wrapLines(text: string, fits: (line: string) => boolean): string[] {
  const [first = '', ...words] = text.split(/\s+/).filter(Boolean);
  const lines = [first];
  for (const word of words) {
    const longer = `${lines.at(-1)} ${word}`;
    if (fits(longer)) lines[lines.length - 1] = longer;
    else lines.push(word);
  }
  return lines;
}
