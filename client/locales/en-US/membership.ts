/**
 * Supplies the lead-in to an agreement, without naming the document agreed to.
 */
export default {
  readAndAgreePaidService: 'Read and agree',
}
