import type { CurationSession } from '../model/curationSession';
import type { CurationSessionRepository } from '../model/repositories';

/** The curation sessions. They last as long as the page, in every runtime. */
export class MemoryCurationSessionRepository implements CurationSessionRepository {
  private sessions: CurationSession[] = [];

  async getByProjectPlugin(projectId: string, pluginType: string): Promise<CurationSession | null> {
    return (
      this.sessions.find((session) => session.projectId === projectId && session.pluginType === pluginType) ?? null
    );
  }

  async getByLegacyChannel(legacyWorkChannelId: string): Promise<CurationSession | null> {
    return this.sessions.find((session) => session.legacyWorkChannelId === legacyWorkChannelId) ?? null;
  }

  async save(session: CurationSession): Promise<CurationSession> {
    const place = this.sessions.findIndex((stored) => isSameWork(stored, session));
    this.sessions[place === -1 ? this.sessions.length : place] = session;
    return session;
  }

  deleteByProject(projectId: string): void {
    this.sessions = this.sessions.filter((session) => session.projectId !== projectId);
  }
}

/** Sessions of the time before project plugins have neither a project nor a plugin, and must not replace one another. */
function isSameWork(stored: CurationSession, { id, projectId, pluginType }: CurationSession): boolean {
  return projectId && pluginType
    ? stored.projectId === projectId && stored.pluginType === pluginType
    : stored.id === id;
}
