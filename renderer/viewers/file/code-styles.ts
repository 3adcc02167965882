/** Given to the renderer, whose lines no style of the page reaches. */
export const CODE_STYLES = `
:host {
  color-scheme: inherit;
  background: none;

  --diffs-bg-context-override: var(--color-background-stronger);
  --diffs-bg-separator-override: var(--charte-canon-surface-bg);
  --diffs-bg-buffer-override: transparent;
  --diffs-deletion-color-override: var(--syntax-diff-delete);
  --diffs-addition-color-override: var(--syntax-diff-add);
  --diffs-fg-number-override: var(--charte-canon-text-faint);
  --diffs-bg-deletion-emphasis-override:
    color-mix(in srgb, var(--syntax-diff-delete) 22%, transparent);
  --diffs-bg-addition-emphasis-override:
    color-mix(in srgb, var(--syntax-diff-add) 22%, transparent);
  --marked: color-mix(in srgb, var(--surface-warning-base) 65%, transparent);
}

[data-code] { overflow-x: auto; }
[data-line] { cursor: auto; }
[data-content-buffer] { background-image: none; background-color: var(--charte-canon-surface-bg); }

[data-column-number] {
  cursor: default;
  padding: 0 16px 0 5px;
}

[data-diff] [data-column-number] { padding: 0 12px 0 3px; }

/* A pale ground for changed lines, a stronger one for their numbers and for changed words. */
[data-background] :is([data-line], [data-no-newline]) { --mix-light: 95%; --mix-dark: 88%; }
[data-background] :is([data-column-number], [data-gutter-buffer]) { --mix-light: 90%; --mix-dark: 80%; }

:is([data-gutter-buffer], [data-column-number]) { border-right: 0; }

[data-separator="line-info-basic"] {
  height: 24px;
  font-size: var(--charte-canon-font-meta);
}

[data-column-number][data-line-type^="change"]::before { width: 2px; }
[data-column-number][data-line-type="change-deletion"]::before {
  background: var(--diffs-deletion-base);
}

:is([data-line], [data-column-number]):is([data-selected-line], [data-comment-selected]) {
  background-image: linear-gradient(var(--marked), var(--marked));
}

[data-selected-line] { background-color: var(--diffs-computed-diff-line-bg); }

[data-column-number][data-selected-line] {
  box-shadow: inset 2px 0 var(--border-warning-base);
  color: var(--charte-canon-fg);
}

:is([data-line-annotation], [data-gutter-buffer="annotation"]) { background: none; }

[data-gutter-utility-slot] { z-index: 2; }

::selection { background: color-mix(in srgb, var(--surface-warning-strong) 30%, transparent); }

::highlight(ferrolin-find) {
  background-color: color-mix(in srgb, var(--surface-warning-strong) 30%, transparent);
}

::highlight(ferrolin-find-current) {
  background-color: color-mix(in srgb, var(--surface-warning-strong) 65%, transparent);
}
`;
