/** "1 action", "3 actions". */
export const counted = (count: number, noun: string, ending = "") => {
  // French keeps zero in the singular: "0 action", "1 action", "2 actions".
  const plural = count > 1 ? "s" : "";
  return `${count} ${noun}${plural}${ending && ` ${ending}${plural}`}`;
};
