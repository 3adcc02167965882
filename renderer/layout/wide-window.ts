/** From here on the sidebar is a column, and below it a drawer; the style sheets know the same width. */
export const WIDE_WINDOW = 1024;
