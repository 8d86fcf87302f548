/** The tests in this folder drive the built program: whoever runs one of them runs what stands in the sources. */
export { build as setup } from '../scripts/build.mjs'
