import type { ReactNode } from 'react';
import { Button, ContentState, isSubmitEnter } from '../../../ui';
import { ProjectDetailsFields } from '../hooks/ProjectDetailsFields';
import type { ProjectDetails } from '../hooks/projectDetails';
import { type SaveProjectDetails, useProjectDetailsSubmit } from '../hooks/useProjectDetailsSubmit';

interface ProjectSettingsPageProps {
  details: ProjectDetails;
  onChange: (details: ProjectDetails) => void;
  labels: Record<'title' | 'subtitle' | 'name' | 'description' | 'save' | 'saving', string>;
  save: SaveProjectDetails;
  /** More fields of the form. */
  extension?: ReactNode;
  /** What came of the last save. */
  feedback?: ReactNode;
  /** Blocks below the form. */
  actions?: ReactNode;
  externalBusy?: boolean;
}

/** The frame of a project's settings: a form for its details, and what else can be done with the project. */
export function ProjectSettingsPage({
  details,
  onChange,
  labels,
  save,
  extension,
  feedback,
  actions,
  externalBusy = false,
}: ProjectSettingsPageProps) {
  const { submit, busy: saving, error } = useProjectDetailsSubmit(save);
  const busy = saving || externalBusy;
  const send = () => {
    if (!busy) void submit(details);
  };

  return (
    <div className="h-full overflow-y-auto px-6 py-8">
      <div className="mx-auto flex max-w-3xl flex-col gap-6">
        <header>
          <h1>{labels.title}</h1>
          <p className="text-muted">{labels.subtitle}</p>
        </header>
        <form
          className="quorvel-panel quorvel-form-stack"
          onSubmit={(event) => {
            event.preventDefault();
            send();
          }}
          // The browser sends nothing while the button is disabled, and so wouldn't say what is missing.
          onKeyDown={(event) => {
            if (!(event.target instanceof HTMLInputElement) || !isSubmitEnter(event)) return;
            event.preventDefault();
            send();
          }}
        >
          <ProjectDetailsFields
            value={details}
            onChange={onChange}
            labels={{ name: labels.name, description: labels.description }}
            disabled={busy}
          />
          {extension && <fieldset disabled={busy}>{extension}</fieldset>}
          {error && <ContentState state="error" layout="inline" message={error} />}
          {feedback}
          <Button
            type="submit"
            className="self-end"
            busy={busy}
            busyLabel={labels.saving}
            disabled={!details.name.trim()}
          >
            {labels.save}
          </Button>
        </form>
        {actions && (
          <fieldset disabled={busy} className="flex flex-col gap-4">
            {actions}
          </fieldset>
        )}
      </div>
    </div>
  );
}
