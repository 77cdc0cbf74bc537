/**
 * What the main process and the script before the page have agreed on. With this the page posts to the
 * main process; the layer's script takes it away as soon as it is there.
 */
export const POST_BINDING = 'orbeloPost';

/** Takes what the main process posts. */
export const PAGE_RECEIVER = 'orbeloReceive';

/** Posted first: the page can post from now on. */
export const CONNECTED = '!';

/** Shows a message box in the page that the browser starts with. */
export const START_PAGE_MESSAGE = 'orbeloMessage';
