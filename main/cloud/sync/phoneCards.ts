import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { atomicWriteFile } from '../../core/files';
import { emitEvent } from '../../core/ipc';
import { GenericArtifact, type GenericArtifactItem } from '../../store/artifacts';
import { changeJson, nextId, readJson, sessionDir } from '../../store/foundations';
import { ensureMobileCardsSession } from '../../study/ownCards';

// The cards written on the phone. They can be changed here too, and the phone hears nothing of it: it
// always sends all of them as it knows them.

/** The cards as the phone sent them last, by which its changes are told from the user's here. */
const LAST_SENT = 'phone.state.json';

type Cards = GenericArtifactItem[];

export async function applyPhoneCards(data: unknown): Promise<void> {
  const { data: sent } = GenericArtifact.safeParse(data);
  if (!sent) return;
  const sessionId = await ensureMobileCardsSession();
  const lastSentPath = join(sessionDir(sessionId), LAST_SENT);
  const lastSent = await readJson(lastSentPath, GenericArtifact);
  await changeJson(
    join(sessionDir(sessionId), 'flashcards.json'),
    GenericArtifact,
    () => ({ ...sent, items: [] }),
    ({ items: here }) => {
      // Without that file, what the phone doesn't send counts as written here, and stays.
      const alike = here.filter(({ id }) => sent.items.some((card) => card.id === id));
      const known = lastSent.state === 'ok' ? lastSent.value.items : alike;
      return { ...sent, sessionId, items: mergeCards(sent.items, here, known) };
    },
  );
  // Only now: before it, a change that was never taken in would pass for known.
  await atomicWriteFile(lastSentPath, JSON.stringify(sent));
  emitEvent('sessions:changed', { sessionId });
}

/** A card that the phone hasn't changed stays as it is here; of others the user's note stays. */
export function mergeCards(sent: Cards, here: Cards, lastSent: Cards): Cards {
  const byId = (cards: Cards) => new Map(cards.map((card) => [card.id, card]));
  const [known, own] = [byId(lastSent), byId(here)];
  const merged = sent.map((card) => {
    const last = known.get(card.id);
    const mine = last && own.get(card.id);
    if (!mine) return card;
    if (isDeepStrictEqual(card, last)) return mine;
    const { note } = mine.fields;
    return note ? { ...card, fields: { note, ...card.fields } } : card;
  });
  for (const card of here) {
    // What the phone doesn't know was written here.
    if (known.has(card.id) || sent.some((one) => isDeepStrictEqual(one, card))) continue;
    const ids = merged.map(({ id }) => id);
    merged.push(ids.includes(card.id) ? { ...card, id: nextId('a', ids) } : card);
  }
  return merged;
}
