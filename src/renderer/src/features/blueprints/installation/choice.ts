/*
 * Holds what a person has chosen for an installation, says what is missing, and turns it into the
 * selection that is sent. Version 2 needs only the place; otherwise a document folder and skill
 * names count too. The check and the selection take their skills from the same helper, so what has
 * been checked is what is sent.
 */
import type { BlueprintDetail } from '@renderer/services/loomwell/blueprints/blueprintRecords'
import type { PackageVersion } from '@renderer/services/loomwell/blueprints/blueprintStatus'
import type { InstallLocation } from '@renderer/services/loomwell/blueprints/blueprintsClient'
import type { BlueprintSelection } from '@renderer/services/loomwell/blueprints/installationRecords'

/** Where a person wants to have a blueprint. Only older deployments ask for more than the place. */
export interface InstallChoice {
  /**
   * Empty while no place is chosen.
   */
  targetSpace: string
  documentFolder: string
  /** What they have typed, by the path of the skill in its package. */
  skillNames: Readonly<Record<string, string>>
  /** Paths of skills that are not to be installed. */
  leftOut: readonly string[]
}

export const NO_CHOICE: InstallChoice = {
  targetSpace: '',
  documentFolder: '',
  skillNames: {},
  leftOut: [],
}

/**
 * Falls back only where nothing was typed. A name that was cleared stays an empty string, so the
 * field does not jump back to the original while somebody edits it.
 */
export const skillNameIn = (
  { skillNames }: InstallChoice,
  { name, package_path }: BlueprintDetail['skills'][number],
): string => skillNames[package_path] ?? name

/**
 * Trimming here turns a name of mere spaces into an empty one, which missingChoice then asks for.
 */
const chosenSkills = (choice: InstallChoice, { skills }: BlueprintDetail) =>
  skills
    .filter(({ package_path }) => !choice.leftOut.includes(package_path))
    .map((skill) => ({
      package_path: skill.package_path,
      destination_name: skillNameIn(choice, skill).trim(),
    }))

/** What is still to be chosen, in words; empty once nothing is. */
export function missingChoice(
  choice: InstallChoice,
  detail: BlueprintDetail,
  version: PackageVersion,
): string {
  // The first thing missing wins. A blueprint with documents may go without any skill, since the
  // documents alone are something to install.
  if (!choice.targetSpace) return 'Choose an install location first.'
  if (version === 2) return ''
  const skills = chosenSkills(choice, detail)
  const hasDocuments = detail.counts.documents > 0
  if (hasDocuments && !choice.documentFolder.trim()) return 'Name the document folder first.'
  if (!hasDocuments && skills.length === 0) return 'Choose at least one skill.'
  return skills.some(({ destination_name }) => destination_name === '')
    ? 'Name every skill that you install.'
    : ''
}

/**
 * The operation id comes from the caller, who keeps it for repeated plans of an unchanged choice.
 */
export function selectionOf(
  choice: InstallChoice,
  detail: BlueprintDetail,
  version: PackageVersion,
  locations: readonly InstallLocation[],
  operation_id: string,
): BlueprintSelection {
  const { targetSpace: target_space } = choice
  // A place that is not in the list leaves this undefined, and the classification is then null, as
  // for a place that is not for everybody.
  const location = locations.find((each) => each.target_space === target_space)
  const selection = {
    operation_id,
    blueprint_generation: detail.blueprint_generation,
    package_sha256: detail.package_sha256,
    target_space,
    classification: location?.isForEverybody ? ('internal' as const) : null,
  }
  // Folder and skill names are left out altogether here, even if the choice still holds some.
  if (version === 2) return selection
  const hasDocuments = detail.counts.documents > 0
  return {
    ...selection,
    document_folder_name: hasDocuments ? choice.documentFolder.trim() : null,
    skills: chosenSkills(choice, detail),
  }
}
