// Gives a page the colours of the chosen theme before any of its own code runs. The Theme context
// keeps the styles read here and takes over once it has started.
(() => {
  const root = document.documentElement;
  let theme = localStorage.getItem("ferrolin-theme-id") || "tolvo";
  if (theme === "fe-1") {
    theme = "fe-2";
    localStorage.setItem("ferrolin-theme-id", theme);
    localStorage.removeItem("ferrolin-theme-css-light");
    localStorage.removeItem("ferrolin-theme-css-dark");
  }
  localStorage.setItem("ferrolin-color-scheme", "light");
  root.dataset.theme = theme;
  root.dataset.colorScheme = "light";
  if (theme === "fe-2") return;

  const styles = localStorage.getItem("ferrolin-theme-css-light");
  if (!styles) return;
  const element = document.createElement("style");
  element.id = "fe-theme-preload";
  element.textContent = `:root{color-scheme:light;--text-mix-blend-mode:multiply;${styles}}`;
  document.head.append(element);
})();
