import { z } from 'zod';

// The page's policy forbids code made from text. Schemas look at this when they are made, so this
// module is loaded before them.
z.config({ jitless: true });
