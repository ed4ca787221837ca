import type { ProjectRepository } from '../model/repositories';
import type { LocalProjectConnection } from './localProjectConnection';

/**
 * An interrupted disconnect is settled before anybody reads or changes a project. One for which that fails is out of
 * reach, and no other.
 */
export function afterRecovery(projects: ProjectRepository, connection: LocalProjectConnection): ProjectRepository {
  return {
    list: async (options) => {
      const unsettled = await connection.recover();
      const listed = await projects.list(options);
      return options?.includeUnreachable ? listed : listed.filter(({ id }) => !unsettled.has(id));
    },
    getById: async (id) => ((await connection.recover()).has(id) ? null : projects.getById(id)),
    save: async (project) => {
      await connection.assertSettled(project.id);
      return projects.save(project);
    },
    delete: async (id) => {
      await connection.assertSettled(id);
      return projects.delete(id);
    },
  };
}
