/*
 * Creates the four people of the sample team and finds them again by their key in Team. Ids come
 * from the short mail name and joining dates from the given time, so only the dates move with the
 * clock.
 */
import { DAY, isoTime } from '../clock.ts'
import type { Person, WorkspaceRole } from '../data/people.ts'
import { stableId } from '../ids.ts'

export const SAMPLE_PASSWORD = 'northlight-2026'

export interface Team {
  maria: Person
  ines: Person
  tomas: Person
  jonas: Person
}

export function createTeam(now: number): Team {
  const person = (
    email: string,
    full_name: string,
    role: WorkspaceRole,
    joinedDaysAgo: number,
  ): Person => ({
    id: stableId(`person ${email}`),
    email: `${email}@northlight.example`,
    password: SAMPLE_PASSWORD,
    full_name,
    role,
    is_active: true,
    created_at: isoTime(now - joinedDaysAgo * DAY),
    timezone: null,
    chat_suggestions_enabled: true,
  })
  return {
    maria: person('maria', 'Maria Lindqvist', 'member', 640),
    ines: person('ines', 'Ines Carvalho', 'member', 511),
    tomas: person('tomas', 'Tomás Rey', 'member', 388),
    jonas: person('admin', 'Jonas Weber', 'super_admin', 702),
  }
}

/**
 * Keys are matched exactly, so Jonas is 'jonas' here although his address begins with 'admin'. An
 * unknown or missing name gives Maria.
 */
export const memberOf = (team: Team, name = ''): Person =>
  Object.entries(team).find(([key]) => key === name)?.[1] ?? team.maria
