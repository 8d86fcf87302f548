/** An image as a data address in Base64, so that it is part of the program itself. */
declare module '*.png?inline' {
  const address: string
  export default address
}
