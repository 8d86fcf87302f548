/*
 * Reads the guide of each newly installed skill, lists them as links and asks where their results
 * shall go. The installation is bound first, which leaves a story that any chat agent can play.
 */
import type { Installation } from '../../data/blueprintInstallations.ts'
import type { ChatStory } from './chatAgent.ts'

/** Greets somebody who has just installed skills, and asks for what those need. */
export const setUpBlueprint =
  ({ installed_skills }: Installation): ChatStory =>
  async (agent) => {
    await agent.think('They have the skills, but no folder for what those write.')
    // Awaited one by one, so the reads appear in the order of the installation.
    for (const { path } of installed_skills) await agent.read(`${path}/SKILL.md`)
    const skills = installed_skills.map(({ name, path }) => `- [[${path}/SKILL.md|${name}]]`)
    await agent.say(
      `These skills are ready:\n\n${skills.join('\n')}\n\nWhere shall they keep what they write? I can make a folder for it.`,
    )
  }
