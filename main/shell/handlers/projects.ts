import { done, registerHandler } from '../../core/ipc';
import { createProject, deleteProject, readProjects, updateProject } from '../../store/directory';
import { pictureBytes } from './people';

export function registerProjectsHandlers(): void {
  registerHandler('projects:list', async () => ({ projects: (await readProjects()).projects }));
  registerHandler('projects:create', async ({ coverBase64, ...project }) => ({
    project: await createProject({ ...project, coverBytes: pictureBytes(coverBase64) }),
  }));
  registerHandler('projects:update', async ({ coverBase64, ...project }) => ({
    project: await updateProject({ ...project, coverBytes: pictureBytes(coverBase64) }),
  }));
  registerHandler('projects:delete', async ({ id }) => {
    await deleteProject(id);
    return done;
  });
}
