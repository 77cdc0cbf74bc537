import { done, registerHandler } from '../../core/ipc';
import { createPerson, deletePerson, readPeople, updatePerson } from '../../store/directory';
import { getPersonProfile } from '../../store/profiles';

export function registerPeopleHandlers(): void {
  registerHandler('people:list', async () => ({ people: (await readPeople()).people }));
  registerHandler('people:get', ({ id }) => getPersonProfile(id));
  registerHandler('people:create', async ({ photoBase64, ...person }) => ({
    person: await createPerson({ ...person, photoBytes: pictureBytes(photoBase64) }),
  }));
  registerHandler('people:update', async ({ photoBase64, ...person }) => ({
    person: await updatePerson({ ...person, photoBytes: pictureBytes(photoBase64) }),
  }));
  registerHandler('people:delete', async ({ id }) => {
    await deletePerson(id);
    return done;
  });
}

/** An absent picture stays absent, which keeps the stored one; an empty one has no bytes and removes it. */
export function pictureBytes(base64: string | undefined): Buffer | undefined {
  return base64 === undefined ? undefined : Buffer.from(base64, 'base64');
}
