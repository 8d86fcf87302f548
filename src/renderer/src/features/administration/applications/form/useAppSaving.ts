/*
 * Connects the form editor with the store and the list on screen. A submit stores the application,
 * shows it in the list as soon as it exists, and ends the editor; a cancel drops the notice, the
 * store's memory and the form.
 */
import type { AppBlueprint } from '@renderer/services/loomwell/integrations/integrationRecords'
import { wordDeploymentFailure } from '@renderer/services/saving/useDeploymentSaving'
import { useListSaving } from '@renderer/services/saving/useListSaving'
import { type Applications, showApp } from '../applicationsOf'
import type { AppEditor, EditedApp } from './createAppEditor'
import { AppKeyProblem } from './createAppStore'

/** Stores the form of an application, and closes it as soon as the application is there. */
export function useAppSaving(applications: Applications, editor: AppEditor) {
  const { apps, formSaving, notices, store } = applications
  const { save, isSaving } = useListSaving('Workspace App', apps, notices, formSaving)

  async function submit(edited: EditedApp) {
    const { apiKey, label } = edited.form
    const name = `Workspace App "${label.trim()}"`
    // Set by the store's callback, so that a failure can be told apart: before it, nothing is
    // known to be stored; after it, only the credential is missing.
    let stored: AppBlueprint | null = null
    const onStored = (app: AppBlueprint) => {
      stored = app
      showApp(apps, app)
    }
    const wordFailure = (cause: unknown) => {
      if (cause instanceof AppKeyProblem) return cause.message
      const why = wordDeploymentFailure(cause)
      return stored ? `${name} saved, but the shared credential could not be stored: ${why}` : why
    }
    const isSaved = await save((signal) => store.save(edited, onStored, signal), {
      done: `${name} saved.`,
      failure: wordFailure,
      secrets: [apiKey],
    })
    // The form also closes when just the credential failed. Submitting a new application's form
    // again would add a second one, since the store forgets the first once it is stored.
    if (isSaved || stored) editor.end(edited)
  }

  // Without `forget`, a later form with the same name or address could be taken for the
  // application given up here.
  function cancel() {
    notices.tell(null)
    store.forget()
    editor.end()
  }
  return { submit, cancel, isSaving }
}
