// The people a lesson is sent to, as users type and paste them.

export const MAX_SHARE_RECIPIENTS = 10;
const LONGEST_ADDRESS = 254;
const EMAIL_RE = /^[^\s@]+@[^\s@]+\.[^\s@]{2,}$/;

export interface Merged {
  recipients: string[];
  /** What looks like no address. */
  invalid: string[];
  /** Addresses that there was no more room for. */
  overflow: string[];
}

/** Takes the addresses of a text into the list: typed ones, or a mail program's with names. */
export function mergeRecipients(existing: readonly string[], text: string): Merged {
  const recipients = [...existing];
  const invalid = new Set<string>();
  const overflow = new Set<string>();
  for (const address of splitRecipients(text)) {
    if (!isShareEmail(address)) invalid.add(address);
    else if (recipients.includes(address)) continue;
    else if (recipients.length >= MAX_SHARE_RECIPIENTS) overflow.add(address);
    else recipients.push(address);
  }
  return { recipients, invalid: [...invalid], overflow: [...overflow] };
}

function splitRecipients(text: string): string[] {
  return text
    .replace(/"[^"]*"(?=\s*<)/g, '') // a quoted name can hold a comma
    .split(/[,;\r\n]+/)
    .flatMap((piece) => {
      const addresses = [...piece.matchAll(/<([^<>]+)>/g)].map(([, address = '']) => address);
      return addresses.length > 0 ? addresses : piece.split(/\s+/);
    })
    .map(normalizeRecipient)
    .filter(Boolean);
}

function normalizeRecipient(text: string): string {
  return text
    .trim()
    .replace(/^mailto:/i, '')
    .replace(/^["'<]+|[>"',;.]+$/g, '')
    .trim()
    .toLowerCase();
}

function isShareEmail(text: string): boolean {
  return text.length <= LONGEST_ADDRESS && EMAIL_RE.test(text);
}
