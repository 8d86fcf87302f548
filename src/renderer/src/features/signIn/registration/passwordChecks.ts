/** These meet every other rule and are still the first that somebody would try. */
const COMMON_PASSWORDS = ['password1!', 'p@ssw0rd', 'qwerty123!', 'welcome1!']

export interface PasswordChecks {
  length: boolean
  letter: boolean
  number: boolean
  symbol: boolean
  uncommon: boolean
}

export const passwordChecks = (password: string): PasswordChecks => ({
  length: password.length >= 8,
  letter: /[A-Za-z]/.test(password),
  number: /\d/.test(password),
  symbol: /[^A-Za-z0-9]/.test(password),
  uncommon: !COMMON_PASSWORDS.includes(password.toLowerCase()),
})

export const isGoodPassword = (password: string): boolean =>
  Object.values(passwordChecks(password)).every(Boolean)
