/** A group of conversations, with what the agent is to heed in all of them. */
export interface ChatProject {
  id: string
  name: string
  instructions: string | null
}
