import { answerRequests } from '../../core/threadAnswers';
import { findSessions } from './find';
import { changedSessions, indexSession, removeSession } from './sessions';
import { hasVectors, keepVectorsOf, storeVectors, textsToEmbed, vectorCounts } from './vectors';

const requests = {
  changedSessions,
  indexSession,
  removeSession,
  findSessions,
  hasVectors,
  vectorCounts,
  keepVectorsOf,
  textsToEmbed,
  storeVectors,
};

/** What the main process may ask, one after another; see `askIndex`. */
export type IndexRequests = typeof requests;

answerRequests(requests);
