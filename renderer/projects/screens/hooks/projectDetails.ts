export const MAX_NAME_LENGTH = 80;
export const MAX_DESCRIPTION_LENGTH = 500;

/** What people type about a project. */
export interface ProjectDetails {
  name: string;
  description: string;
}

/** The details without the space around them. */
export function validateProjectDetails(details: ProjectDetails): ProjectDetails {
  const name = details.name.trim();
  const description = details.description.trim();
  if (name === '' || name.length > MAX_NAME_LENGTH || description.length > MAX_DESCRIPTION_LENGTH) {
    throw new Error('Invalid project details.');
  }
  return { name, description };
}
