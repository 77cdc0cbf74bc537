/** Where every window finds Orbelo's one page. No network knows the host: the layer answers for it. */
export const PAGE_ORIGIN = 'https://orbelo.invalid';

/** The query tells a window its role, so a window with another query shows another page. */
export function pageAddress(query: Record<string, string>): string {
  const text = new URLSearchParams(query).toString();
  return `${PAGE_ORIGIN}/${text && `?${text}`}`;
}

/** Whether a link from one to the other only moves within the document. */
export function isSameDocument(address: string, other: string): boolean {
  return withoutHash(address) === withoutHash(other);
}

function withoutHash(address: string): string {
  return address.replace(/#.*/s, '');
}
