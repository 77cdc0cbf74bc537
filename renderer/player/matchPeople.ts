const MOST = 8;

/** The first people of the directory whose name or alias holds what was typed; the first of all for nothing. */
export function matchPeople<P extends { name: string; aliases?: string[] }>(
  people: P[],
  typed: string,
): P[] {
  const wanted = typed.trim().toLowerCase();
  return people
    .filter(({ name, aliases = [] }) =>
      [name, ...aliases].some((one) => one.toLowerCase().includes(wanted)),
    )
    .slice(0, MOST);
}
