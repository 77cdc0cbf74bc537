import { chmod, mkdir, readFile, writeFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { setTimeout as delay, setImmediate as nextTurn } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';

// Stands in for a language model where none can be had. It speaks the protocols of an Ollama server
// and of OpenAI's chat completions, and answers from what the prompt holds: a summary of the lines it
// was given, items that cite them, a title of their words. So a mixed-up request shows.

export interface ModelServer {
  /** Of the Ollama server; the other protocol is served under `/v1`. */
  url: string;
  /** Every chat it was asked, the newest last. */
  chats: SeenChat[];
  /** How the next chats go, one after another; all others go well. */
  misbehave(...manners: Manner[]): void;
  stop(): Promise<void>;
}

export interface SeenChat {
  model: string;
  system: string;
  /** What was asked first; a repair request follows on it. */
  user: string;
  messages: { role: string; content: string }[];
  /** The request as it came. */
  body: Record<string, unknown>;
  headers: IncomingMessage['headers'];
  /** The asker has gone before the answer was whole. */
  isLeft: boolean;
}

export type Manner =
  | 'well'
  /** A word every 50 ms, for tests that do something meanwhile. */
  | 'slow'
  /** Reasoning, a code fence and a trailing comma around the JSON. */
  | 'wrapped'
  /** Words where JSON was asked for. */
  | 'prose'
  | 'blank'
  /** An empty list. */
  | 'none'
  /** Half the answer, then the error line of an Ollama server. */
  | 'error'
  /** Half the answer, then the connection ends. */
  | 'break-off'
  /** An HTTP status that may pass. */
  | 'busy'
  /** Refuses the key, and quotes it. */
  | 'refuse'
  /** The model has not been downloaded. */
  | 'missing'
  /** Refuses to hold the model to a JSON schema. */
  | 'no-schema'
  /** A web page, as from a wrong address. */
  | 'page'
  /** Sends the request on to another path. */
  | 'redirect'
  /** Takes the request and says nothing. */
  | 'silent'
  /** Writes without an end. */
  | 'endless'
  /** Reasoning before the answer, whose opening tag was part of the prompt. */
  | 'aloud'
  /** The first item of a list alone, each on a line of its own, or those before the token limit. */
  | 'one'
  | 'lines'
  | 'cut';

export async function startModelServer({
  host = '127.0.0.1',
  port = 0,
} = {}): Promise<ModelServer> {
  const chats: SeenChat[] = [];
  const manners: Manner[] = [];

  const server = createServer(async (request, response) => {
    const path = request.url ?? '';
    if (path === '/api/tags') {
      return void response.end(JSON.stringify({ models: [{ name: 'stand-in', size: 4096 }] }));
    }
    const body = JSON.parse(await textOf(request));
    if (path === '/api/pull') return pull(body.name, response);
    if (path !== '/api/chat' && path !== '/v1/chat/completions') {
      return void response.writeHead(404).end();
    }
    const messages: SeenChat['messages'] = body.messages;
    const chat: SeenChat = {
      model: body.model,
      system: messages.find(({ role }) => role === 'system')?.content ?? '',
      user: messages.find(({ role }) => role === 'user')!.content,
      messages,
      body,
      headers: request.headers,
      isLeft: false,
    };
    chats.push(chat);
    response.on('close', () => {
      chat.isLeft = !response.writableFinished;
    });
    const manner = manners.shift() ?? 'well';
    if (manner === 'busy') return void response.writeHead(503).end('the model is loading');
    if (manner === 'refuse') {
      return void response.writeHead(401).end(`unknown key: ${request.headers.authorization}`);
    }
    if (manner === 'missing') {
      const error = `model '${chat.model}' not found`;
      return void response.writeHead(404).end(JSON.stringify({ error }));
    }
    if (manner === 'no-schema') {
      return void response.writeHead(400).end('{"error":"invalid JSON schema in format"}');
    }
    if (manner === 'page') return void response.end('<!doctype html>\n<h1>It works!</h1>\n');
    if (manner === 'redirect') {
      return void response.writeHead(307, { location: `http://${host}/elsewhere` }).end();
    }
    if (manner === 'silent') return;
    const text = inManner(manner, replyTo(chat));
    if (path === '/api/chat') await stream(response, chat.model, text, manner);
    else response.end(completion(chat.model, text));
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject).listen(port, host, resolve);
  });
  return {
    url: `http://${host}:${(server.address() as AddressInfo).port}`,
    chats,
    misbehave: (...next) => void manners.push(...next),
    stop: () =>
      new Promise((resolve) => {
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
}

/** Writes the server as a program that `ollama serve` would start, into a folder of a test's own. */
export async function installModelProgram(binFolder: string): Promise<void> {
  const { default: ts } = await import('typescript');
  const source = await readFile(fileURLToPath(import.meta.url), 'utf8');
  const { outputText } = ts.transpileModule(source, {
    compilerOptions: { module: ts.ModuleKind.ESNext, target: ts.ScriptTarget.ES2022 },
  });
  const program = join(binFolder, 'ollama');
  await mkdir(binFolder, { recursive: true });
  await writeFile(
    `${program}.mjs`,
    `${outputText}
const [host, port] = process.env.OLLAMA_HOST.split(':');
await startModelServer({ host, port: Number(port) });`,
  );
  await writeFile(program, `#!/bin/sh\nexec "${process.execPath}" "${program}.mjs" "$@"\n`);
  await chmod(program, 0o755);
}

// ---- The protocols

async function stream(
  response: ServerResponse,
  model: string,
  text: string,
  manner: Manner,
): Promise<void> {
  const send = (line: object) => response.write(`${JSON.stringify({ model, ...line })}\n`);
  const words = text.split(/(?<=\s)/);
  const isHalf = manner === 'error' || manner === 'break-off';
  while (manner === 'endless' && !response.destroyed) {
    send({ message: { role: 'assistant', content: `${text} `.repeat(20) }, done: false });
    await nextTurn();
  }
  for (const content of isHalf ? words.slice(0, Math.ceil(words.length / 2)) : words) {
    await (manner === 'slow' ? delay(50) : nextTurn()); // each word goes out by itself
    send({ message: { role: 'assistant', content }, done: false });
  }
  if (manner === 'break-off') {
    await delay(20); // or the words would be lost with the connection
    response.destroy();
  } else if (manner === 'error') {
    response.end(`${JSON.stringify({ error: 'the model ran out of memory' })}\n`);
  } else {
    send({ message: { content: '' }, done: true, prompt_eval_count: 12, eval_count: words.length });
    response.end();
  }
}

function completion(model: string, content: string): string {
  const usage = { prompt_tokens: 12, completion_tokens: content.split(' ').length };
  return JSON.stringify({ model, choices: [{ message: { role: 'assistant', content } }], usage });
}

/** Knows every model but "unknown", and leaves the last line open as real servers may. */
function pull(name: string, response: ServerResponse): void {
  response.write(`${JSON.stringify({ status: 'pulling manifest' })}\n`);
  if (name === 'unknown') {
    response.end(JSON.stringify({ error: 'pull model manifest: file does not exist' }));
    return;
  }
  for (const completed of [1000, 4096]) {
    response.write(`${JSON.stringify({ status: 'downloading', completed, total: 4096 })}\n`);
  }
  response.end(JSON.stringify({ status: 'success' }));
}

async function textOf(request: IncomingMessage): Promise<string> {
  let text = '';
  for await (const part of request.setEncoding('utf8')) text += part;
  return text;
}

// ---- The answers

function inManner(manner: Manner, text: string): string {
  switch (manner) {
    case 'blank':
      return ' \n';
    case 'none':
      return '[]';
    case 'prose':
      return 'There is much to say about this meeting.';
    case 'wrapped':
      return `<think>First [1, 2] things.</think>Here you are:\n\`\`\`json\n${text.replace(/\]$/, ',]')}\n\`\`\``;
    case 'aloud':
      return `First [1, 2] things.\n</think>\n\n${text}`;
    case 'one':
      return JSON.stringify(JSON.parse(text)[0]);
    case 'lines':
      return JSON.parse(text)
        .map((item: unknown) => JSON.stringify(item))
        .join('\n');
    case 'cut':
      return text.slice(0, -10);
    default:
      return text;
  }
}

interface Line {
  id?: string;
  text: string;
}

function replyTo({ system, user }: SeenChat): string {
  if (user.startsWith('Say "ok"')) return 'ok';
  if (system.startsWith('You are a translator')) return translation(system, user);
  if (/^Create exactly \d+ quiz/.test(user)) return quiz(system, user);
  if (system.startsWith("You grade a student's answer")) return grade(system, user);
  // Rules may stand in points too, before what is to be read.
  const lines = linesIn(`${system.split('\nSource:\n').at(-1)}\n${user}`);
  if (system.startsWith('You correct a transcript')) return corrections(system, user);
  if (/"title" \(/.test(user)) return items(lines, /\b(?:will|skal)\b/i, 'title');
  if (/"rationale"/.test(user)) return items(lines, /\b(?:agreed|decided|bestemte)\b/i, 'text');
  if (/"kind" \("person"/.test(user)) return mentions(lines, user);
  if (user.startsWith('Existing card:')) return deeperCard(lines, user);
  const member = /members "(\w+)"/.exec(user)?.[1];
  if (member) return items(lines, /./, member);
  if (/topical tags/.test(user)) return JSON.stringify(longWords(lines).slice(0, 3));
  if (user === 'Title:' || user.startsWith('Just write the title')) {
    return longWords(lines).slice(0, 4).join(' ');
  }
  return `## Notes\n${lines
    .slice(0, 20)
    .map(({ text }) => `- ${text}`)
    .join('\n')}`;
}

/** The transcript's lines, with or without ids; else the points of a summary. */
function linesIn(prompt: string): Line[] {
  const spoken = [...prompt.matchAll(/^(?:\[(\w+)\] )?\[\d+:\d\d\] (.+)$/gm)];
  if (spoken.length > 0) return spoken.map(([, id, text]) => ({ id, text: text! }));
  return [...prompt.matchAll(/^- (.+)$/gm)].map(([, text]) => ({ text: text! }));
}

/**
 * An item for each line that says the like, known by the line's words, with the day that ends it. One
 * that is cited is invented.
 */
function items(lines: Line[], said: RegExp, member: string): string {
  const found = lines.filter(({ text }) => said.test(text));
  return JSON.stringify(
    found.map(({ id, text }) => {
      const [, said, date] = /^(?:[^:]+: )?(.+?)(?: on (\d{4}-\d\d-\d\d))?$/.exec(text)!;
      return { [member]: said, ...(date && { date }), sources: [`[${id}]`, 'u999999'] };
    }),
  );
}

/**
 * Questions about the flashcards, the concepts and the transcript's lines, with their answers, but for
 * those that were asked. Every third one is open where that is allowed.
 */
function quiz(system: string, user: string): string {
  const [, focus] = /has got wrong[^\n]*\n(.+)/.exec(system) ?? [];
  const [, asked = ''] = /asked already[^\n]*\n([\s\S]*?)(?:\n\n|$)/.exec(system) ?? [];
  const facts = [
    ...[...system.matchAll(/^Q: (.+)\nA: (.+)$/gm)].map(([, front, back]) => [front, back]),
    ...[...system.replace(asked, '').matchAll(/^- (.+?): (.+)$/gm)].map(([, term, text]) => [
      `What is ${term}?`,
      text,
    ]),
    ...linesIn(system)
      .filter(({ id }) => id)
      .map(({ id, text }) => [`What was said in ${id}?`, text, id]),
  ];
  const rounds = ['', ' Once more:', ' And again:', ' At last:'];
  const questions = rounds.flatMap((round) =>
    facts.map(([question, answer = '', id], number) => ({
      question: `${focus ? `Deeper into ${focus}:` : ''}${round} ${question}`.trim(),
      concept: question!.replace(/^What is |\?$/g, ''),
      explanation: `It says: ${answer}`,
      ...(id && { sources: [`[${id}]`] }),
      ...(number % 3 === 2 && user.includes('open questions (at least')
        ? { kind: 'open', expectedAnswer: answer }
        : {
            kind: 'mcq',
            options: ['Nothing', answer, 'Something else', 'All of it'],
            correctIndex: 1,
          }),
    })),
  );
  const fresh = questions.filter(({ question }) => !asked.includes(`- ${question.slice(0, 120)}`));
  return JSON.stringify(fresh.slice(0, Number(/\d+/.exec(user))));
}

/** By how many of the expected answer's long words the student used. */
function grade(system: string, user: string): string {
  const expected = longWords([{ text: system.split('Expected answer: ')[1]! }]);
  const [, answer = ''] = user.split('\n');
  const used = expected.filter((word) => answer.includes(word));
  const scorePct = Math.round((used.length / expected.length) * 100);
  return JSON.stringify({ scorePct, feedback: `You said: ${used.join(', ') || 'nothing of it'}` });
}

/** Every name in the middle of a sentence is a person's. */
function mentions(lines: Line[], user: string): string {
  const found = lines.flatMap(({ id, text }) =>
    [...text.matchAll(/(?<=[a-zæøå] )\p{Lu}\p{Ll}+/gu)].map(([name]) => ({
      kind: 'person',
      name,
      ...(user.includes('"sources"') && { sources: [id] }),
    })),
  );
  return JSON.stringify(found);
}

/** Lines that hold a form which the glossary lists as misheard. */
function corrections(system: string, user: string): string {
  const glossary = system.matchAll(/^- (.+?) \(often misheard as: (.+?)\)/gm);
  const terms = [...glossary].flatMap(([, term, forms]) =>
    forms!.split(', ').map((form) => ({ term: term!, form })),
  );
  const lines = [...user.matchAll(/^\[(\w+)\] (.+)$/gm)];
  return JSON.stringify(
    lines.flatMap(([, id, text]) =>
      terms
        .filter(({ form }) => text!.includes(form))
        .map(({ term, form }) => ({ id, text: text!.replace(form, term), term })),
    ),
  );
}

/** The text itself, marked with the language. */
function translation(system: string, content: string): string {
  const language = / into (.+)\.$/m.exec(system)![1]!;
  const translate = (text: string) => `${text} (${language})`;
  if (!content.startsWith('[{')) return translate(content);
  const rows: Record<string, string>[] = JSON.parse(content);
  return JSON.stringify(
    rows.map(({ id, ...texts }) => ({
      id,
      ...Object.fromEntries(Object.entries(texts).map(([key, text]) => [key, translate(text)])),
    })),
  );
}

/** Asks for the reason behind the given card, and answers with what was said first. */
function deeperCard([first]: Line[], user: string): string {
  const question = /^Q: (.+)$/m.exec(user)![1]!;
  return JSON.stringify({ front: `Why? ${question}`, back: first?.text ?? 'Nobody said.' });
}

function longWords(lines: Line[]): string[] {
  const words = lines.flatMap(({ text }) => text.match(/\p{L}{4,}/gu) ?? []);
  return [...new Set(words)];
}
