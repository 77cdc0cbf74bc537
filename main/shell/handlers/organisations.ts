import { done, registerHandler } from '../../core/ipc';
import {
  createOrganisation,
  deleteOrganisation,
  readOrganisations,
  updateOrganisation,
} from '../../store/directory';
import { pictureBytes } from './people';

export function registerOrganisationsHandlers(): void {
  registerHandler('organisations:list', async () => ({
    organisations: (await readOrganisations()).organisations,
  }));
  registerHandler('organisations:create', async ({ logoBase64, ...organisation }) => ({
    organisation: await createOrganisation({
      ...organisation,
      logoBytes: pictureBytes(logoBase64),
    }),
  }));
  registerHandler('organisations:update', async ({ logoBase64, ...organisation }) => ({
    organisation: await updateOrganisation({
      ...organisation,
      logoBytes: pictureBytes(logoBase64),
    }),
  }));
  registerHandler('organisations:delete', async ({ id }) => {
    await deleteOrganisation(id);
    return done;
  });
}
