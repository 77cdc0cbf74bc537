import { registerHandler } from '../../core/ipc';
import { withDeckAward } from '../../study/gamification';
import { importAnkiDeck } from '../../study/material/decks';
import { addDocumentStudyMaterial, addTextStudyMaterial } from '../../study/material/documents';
import { addYoutubeStudyMaterial, fetchYoutubeVideoInfo } from '../../study/material/videos';

/** What becomes a course without having been recorded. */
export function registerStudyMaterialHandlers(): void {
  registerHandler('study:addText', async (input) =>
    withDeckAward(await addTextStudyMaterial(input)),
  );
  registerHandler('study:addDocument', async (input) =>
    withDeckAward(await addDocumentStudyMaterial(input)),
  );
  registerHandler('study:addAnki', async (input) => withDeckAward(await importAnkiDeck(input)));
  registerHandler('study:addYoutube', async (input) =>
    withDeckAward(await addYoutubeStudyMaterial(input)),
  );
  registerHandler('youtube:videoInfo', ({ videoId }) => fetchYoutubeVideoInfo(videoId));
}
