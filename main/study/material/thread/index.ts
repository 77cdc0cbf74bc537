import { answerRequests } from '../../../core/threadAnswers';
import { readDeckFile, writeDeck } from './deckFile';
import { pdfPages } from './pdfPages';

const requests = { pdfPages, readDeckFile, writeDeck };

/** What the main process asks while it brings in a document or a deck; each import has its own thread. */
export type MaterialRequests = typeof requests;

answerRequests(requests);
