/** In this order: a command stands before every other one whose name it begins with. */
const COMMANDS: Record<string, string> = {
  longleftrightarrow: '⟷',
  longrightarrow: '⟶',
  longleftarrow: '⟵',
  leftrightarrow: '↔',
  Rightarrow: '⇒',
  Leftarrow: '⇐',
  Leftrightarrow: '⇔',
  rightarrow: '→',
  leftarrow: '←',
  uparrow: '↑',
  downarrow: '↓',
  mapsto: '↦',
  to: '→',
  gets: '←',
  times: '×',
  div: '÷',
  cdots: '…',
  cdot: '·',
  pm: '±',
  mp: '∓',
  leq: '≤',
  geq: '≥',
  le: '≤',
  ge: '≥',
  neq: '≠',
  ne: '≠',
  approx: '≈',
  equiv: '≡',
  sim: '∼',
  propto: '∝',
  infty: '∞',
  degree: '°',
  circ: '∘',
  bullet: '•',
  ldots: '…',
  dots: '…',
  alpha: 'α',
  beta: 'β',
  gamma: 'γ',
  delta: 'δ',
  epsilon: 'ε',
  theta: 'θ',
  lambda: 'λ',
  mu: 'μ',
  pi: 'π',
  sigma: 'σ',
  phi: 'φ',
  omega: 'ω',
  Delta: 'Δ',
  Sigma: 'Σ',
  Omega: 'Ω',
};

/** Short names that other commands begin with ("\left", "\top"), so they only count alone. */
const WHOLE_WORDS = new Set(['to', 'gets', 'leq', 'geq', 'le', 'ge', 'neq', 'ne']);

const NAMES = Object.keys(COMMANDS).map((name) => name + (WHOLE_WORDS.has(name) ? '(?!\\w)' : ''));

/** A command, a sign that LaTeX wants escaped, or one of its small gaps. */
const COMMAND = new RegExp(`\\\\(?:(${NAMES.join('|')})|([%&_#$])|[,;:! ])`, 'g');

/** Turns the formulas that language models put into their texts into plain characters. */
export function normalizeInlineLatex(text: string): string {
  const unwrapped = text
    .replace(/\\\((.*?)\\\)/gs, (_, formula) => convertCommands(formula))
    .replace(/\\\[(.*?)\\\]/gs, (_, formula) => convertCommands(formula))
    // Two prices on a line are no formula.
    .replace(/\$([^$\n]*)\$/g, (span, formula) =>
      formula.includes('\\') ? convertCommands(formula) : span,
    );
  return convertCommands(unwrapped);
}

function convertCommands(text: string): string {
  return text.replace(COMMAND, (_, name, sign) => COMMANDS[name] ?? sign ?? ' ');
}
