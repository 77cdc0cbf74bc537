import { config } from 'zod';

/**
 * Schemas are checked fastest when zod compiles them. The page's content policy forbids that, but
 * isn't in force yet when this script starts: zod would find that it may, and fail at the first
 * answer. So this is imported before any schema; the page's own schemas keep to it too.
 */
config({ jitless: true });
