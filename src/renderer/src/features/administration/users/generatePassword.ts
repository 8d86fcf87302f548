const CHARACTERS = 'abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789!@#$%^&*()'
const LENGTH = 20
/** Numbers above it would make the first characters more likely. */
const FAIR = 256 - (256 % CHARACTERS.length)

export function generatePassword(): string {
  let password = ''
  while (password.length < LENGTH) {
    for (const number of crypto.getRandomValues(new Uint8Array(LENGTH - password.length))) {
      if (number < FAIR) password += CHARACTERS[number % CHARACTERS.length]
    }
  }
  return password
}
