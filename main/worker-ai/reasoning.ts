/** Not in backquotes, where a text only speaks of such tags. */
const TAG = /(?<!`)<(\/?)think(?:ing)?>/i;
/** What may turn out to be the beginning of a tag. */
const PART_OF_TAG = /`?(?:<\/?[a-z]{0,8})?$/i;

/** `restart`: what was heard so far turned out to be reasoning. */
type Listener = (delta: string, restart?: true) => void;

/**
 * Takes a model's text as it comes and passes the answer on without the reasoning: what stands in
 * `<think>` tags, and all before a closing tag whose opening one was part of the prompt.
 */
export function answerWithoutReasoning(listener: Listener) {
  let text = '';
  let pending = '';
  let isReasoning = false;
  const pass = (piece: string) => {
    if (isReasoning) return;
    const delta = text ? piece : piece.trimStart();
    if (!delta) return;
    text += delta;
    listener(delta);
  };
  return {
    add(delta: string): void {
      pending += delta;
      for (let tag = TAG.exec(pending); tag; tag = TAG.exec(pending)) {
        const isClosing = tag[1] !== '';
        if (!isClosing) pass(pending.slice(0, tag.index));
        else if (!isReasoning && text) {
          text = '';
          listener('', true);
        }
        pending = pending.slice(tag.index + tag[0].length);
        isReasoning = !isClosing;
      }
      const { index } = PART_OF_TAG.exec(pending)!;
      pass(pending.slice(0, index));
      pending = pending.slice(index);
    },
    /** The whole answer. Reasoning that was cut off leaves nothing after it. */
    end(): string {
      pass(pending);
      pending = '';
      return text;
    },
  };
}

export function withoutReasoning(text: string): string {
  const answer = answerWithoutReasoning(() => {});
  answer.add(text);
  return answer.end();
}
