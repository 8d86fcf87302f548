/*
 * Keeps short text rules in memory, each belonging to one person or to the company, with a history
 * for every rule. Adding and changing both check the text, alter the live rule and then store a
 * snapshot, so the last version agrees with the rule. A deleted rule stays in the list with a
 * flag, which is why its history can still be read.
 */
import { isoTime, type DeploymentClock } from '../clock.ts'
import { conflict, invalid, notFound } from '../http/errors.ts'
import { newId } from '../ids.ts'
import type { Person } from './people.ts'

const LONGEST_RULE = 300

interface AutoReviewRule {
  rule_id: string
  revision: number
  text: string
  /** Whose rule it is; null for one of the company. */
  owner_user_id: string | null
  deleted: boolean
}

interface RuleVersion {
  revision: number
  changed_at: string
  actor_user_id: string
  text: string
  deleted: boolean
}

/** What a reviewer goes by when it decides in place of a person. */
export interface RuleBook {
  of(ownerId: string | null, archived: boolean): AutoReviewRule[]
  add(text: string, ownerId: string | null, actor: Person): AutoReviewRule
  /** Changes a rule, or deletes it when there is no text, if it still is what the caller saw. */
  change(ownerId: string | null, id: string, revision: number, actor: Person, text?: string): void
  history(ownerId: string | null, id: string): RuleVersion[]
}

export function createRuleBook(clock: DeploymentClock): RuleBook {
  const rules: AutoReviewRule[] = []
  const versions = new Map<string, RuleVersion[]>()

  function check(text: string) {
    if (!text.trim()) throw invalid('text', 'A rule needs words')
    // Spreading counts code points, so an emoji that takes two UTF-16 units counts once.
    if ([...text].length > LONGEST_RULE) throw invalid('text', 'A rule has 300 characters at most')
  }
  function write({ deleted, revision, rule_id, text }: AutoReviewRule, actor: Person) {
    const changed_at = isoTime(clock.now())
    const version = { revision, changed_at, actor_user_id: actor.id, text, deleted }
    // A new array replaces the old one, so a history handed out earlier does not grow.
    versions.set(rule_id, [...(versions.get(rule_id) ?? []), version])
  }
  function find(ownerId: string | null, id: string) {
    // The owner must match too: another person's rule is as absent as an unknown id, and null
    // finds only company rules.
    const rule = rules.find((each) => each.rule_id === id && each.owner_user_id === ownerId)
    if (!rule) throw notFound('No such rule')
    return rule
  }
  return {
    of: (ownerId, archived) =>
      rules.filter(
        ({ deleted, owner_user_id }) => owner_user_id === ownerId && deleted === archived,
      ),
    add(text, owner_user_id, actor) {
      check(text)
      const rule = { rule_id: newId(), revision: 1, text, owner_user_id, deleted: false }
      rules.push(rule)
      write(rule, actor)
      return rule
    },
    change(ownerId, id, revision, actor, text) {
      const rule = find(ownerId, id)
      // If two callers both saw revision 3, the first change makes it 4 and the second is refused.
      if (rule.deleted || rule.revision !== revision) throw conflict('This rule has changed')
      if (text === undefined) rule.deleted = true
      else {
        // Checked before the assignment, so a refused text leaves rule and revision as they were.
        check(text)
        rule.text = text
      }
      // Raised before the snapshot, which must carry the new number. A deletion gets a version as
      // well, with the last text.
      rule.revision += 1
      write(rule, actor)
    },
    history: (ownerId, id) => versions.get(find(ownerId, id).rule_id) ?? [],
  }
}
