import { setUp } from './setup.mjs';

// `npm run package` makes the Debian package of each edition, ORBELO_EDITION only of the one it names.
setUp({ forPackages: true });
const { makePackages } = await import('./debianPackages.mjs');
const { ORBELO_EDITION } = process.env;
await makePackages(ORBELO_EDITION ? [ORBELO_EDITION] : ['orbelo', 'legal']);
