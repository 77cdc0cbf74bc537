import {
  Document,
  HeadingLevel,
  type IParagraphOptions,
  type IRunOptions,
  type IStylesOptions,
  LineRuleType,
  Packer,
  Paragraph,
  TextRun,
} from 'docx';
import { Lexer, type Token } from 'marked';
import { DEFAULT_HEADING_COLOR } from '../../../shared/choices';

const FONT = 'Calibri';
const CODE_FONT = 'Courier New';
const MAX_BULLET_LEVEL = 8;
/** In twentieths of a point. */
const MARGIN = 1440;

/** Headings, lists with ticked boxes, bold, italics and code of a markdown text; the rest as it stands. */
export function wordDocument(markdown: string, headingColor: string | undefined): Promise<Buffer> {
  const margin = { top: MARGIN, right: MARGIN, bottom: MARGIN, left: MARGIN };
  const children = paragraphsOf(markdown).map((paragraph) => new Paragraph(paragraph));
  return Packer.toBuffer(
    new Document({
      styles: docStyles(headingColor),
      sections: [{ properties: { page: { margin } }, children }],
    }),
  );
}

const HEADINGS = [
  HeadingLevel.TITLE,
  HeadingLevel.HEADING_1,
  HeadingLevel.HEADING_2,
  HeadingLevel.HEADING_3,
];

/** A paragraph for each line that isn't blank. */
export function paragraphsOf(markdown: string): IParagraphOptions[] {
  const levels = bulletLevels();
  return markdown
    .split(/\r?\n/)
    .map((line) => line.trimEnd())
    .filter(Boolean)
    .map((line): IParagraphOptions => {
      const heading = /^(#{1,6})\s+(.+)$/.exec(line);
      if (heading?.[1] && heading[2]) {
        levels.reset();
        const level = Math.min(heading[1].length, HEADINGS.length) - 1;
        return { heading: HEADINGS[level], children: inlineRuns(heading[2]) };
      }
      const item = /^([ \t]*)[-*+]\s+(?:\[([ xX])\]\s+)?(.+)$/.exec(line);
      if (item) {
        const [, indent = '', box, text = ''] = item;
        const ticks = box === undefined ? [] : [new TextRun(box === ' ' ? '☐ ' : '☑ ')];
        return {
          bullet: { level: levels.levelFor(indent) },
          children: [...ticks, ...inlineRuns(text)],
        };
      }
      levels.reset();
      return { children: inlineRuns(line) };
    });
}

/** How deep a list item lies, by the white space before it and before the items above. */
export function bulletLevels() {
  /** The widths of the levels that are open, the outermost first. */
  let open: number[] = [];
  return {
    reset() {
      open = [];
    },
    levelFor(indent: string): number {
      const width = indent.replaceAll('\t', '    ').length;
      while (width < (open.at(-1) ?? 0)) open.pop();
      if (open.length === 0 || width > (open.at(-1) ?? 0)) open.push(width);
      return Math.min(open.length - 1, MAX_BULLET_LEVEL);
    },
  };
}

function inlineRuns(source: string): TextRun[] {
  return runsOf(Lexer.lexInline(source));
}

/** A link leaves its text. Marks that mean nothing here, as in "2 * 3" or "plan_2024_final", stay. */
function runsOf(tokens: Token[], style: IRunOptions = {}): TextRun[] {
  return tokens.flatMap((token) => {
    switch (token.type) {
      case 'strong':
        return runsOf(token.tokens ?? [], { ...style, bold: true });
      case 'em':
        return runsOf(token.tokens ?? [], { ...style, italics: true });
      case 'link':
        return runsOf(token.tokens ?? [], style);
      case 'codespan':
        return new TextRun({ ...style, text: token.text, font: CODE_FONT });
      case 'escape':
      case 'image':
        return new TextRun({ ...style, text: token.text });
      default:
        return new TextRun({ ...style, text: token.raw });
    }
  });
}

/** Sizes in half points, spacing in twentieths of a point. */
function docStyles(headingColor = ''): IStylesOptions {
  const [accent] = /[0-9a-f]{6}$/i.exec(
    /^#?[0-9a-f]{6}$/i.test(headingColor) ? headingColor : DEFAULT_HEADING_COLOR,
  )!;
  const heading = (size: number, color: string, before: number, after: number) => ({
    run: { font: FONT, size, bold: true, color },
    paragraph: { spacing: { before, after } },
  });
  return {
    default: {
      document: {
        run: { font: FONT, size: 22, color: '1F2933' },
        paragraph: { spacing: { line: 288, lineRule: LineRuleType.AUTO, after: 140 } },
      },
      title: heading(52, '111827', 0, 60),
      heading1: heading(30, accent, 360, 120),
      heading2: heading(26, accent, 280, 100),
      heading3: heading(23, '334155', 220, 80),
    },
  };
}
