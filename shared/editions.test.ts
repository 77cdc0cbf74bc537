import { afterEach, expect, test, vi } from 'vitest';

afterEach(() => vi.resetModules());

test.each([
  { edition: 'orbelo', label: 'Orbelo', hasCloud: true },
  { edition: 'legal', label: 'Orbelo Legal', hasCloud: false },
  { edition: '', label: 'Orbelo Legal', hasCloud: false },
  { edition: 'Orbelo', label: 'Orbelo Legal', hasCloud: false },
])('a build of edition "$edition" is $label, cloud: $hasCloud', async (build) => {
  vi.doMock('./build', () => ({ BUILD: { edition: build.edition } }));
  const { currentCapabilities, currentEdition, editionLabel } = await import('./editions');
  expect(editionLabel(currentEdition())).toBe(build.label);
  expect(new Set(Object.values(currentCapabilities()))).toEqual(new Set([build.hasCloud]));
});
