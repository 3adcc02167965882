/** A picture that stands in its own address. No drawings: two kilobytes of one can stop the page for good. */
export const isEmbeddedPicture = (address: string): boolean =>
  /^data:image\/(?:png|jpeg|gif|webp)[;,]/i.test(address);
