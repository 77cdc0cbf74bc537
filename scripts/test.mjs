import { buildIfChanged } from './build.mjs';
import { run, setUp } from './setup.mjs';

// `npm test` runs everything; `npm test -- chunks` the test files whose path holds that word.
setUp({ forTests: true });
buildIfChanged();
process.exit(run('npx', ['vitest', 'run', ...process.argv.slice(2)]));
