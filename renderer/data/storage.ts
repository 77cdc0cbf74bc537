/** The window's own storage, read before the settings arrive. It may refuse, and nothing here depends on it. */
export function readStored(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

export function writeStored(key: string, value: string): void {
  try {
    localStorage.setItem(key, value);
  } catch {
    // The window keeps the value until it closes.
  }
}
