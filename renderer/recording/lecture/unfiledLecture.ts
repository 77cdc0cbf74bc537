import { createStore } from '../../data/createStore';

/** The course that a lecture was recorded for and couldn't be put into, until the user has read so. */
export const unfiledLecture = createStore<string | null>(null);
