/** Titles of the system's own pickers: they follow the system's language, not only ours. */
export const desktopDictEn = {
  "desktop.dialog.chooseFolder": "Choose a folder",
  "desktop.dialog.chooseFile": "Choose a file",
  "desktop.dialog.saveFile": "Save file",
};

/**
 * The English texts define the keys: one added there stops `pickers` from compiling until it
 * supplies that text too.
 */
export type DesktopKey = keyof typeof desktopDictEn;
export type DesktopDictionary = Readonly<Record<DesktopKey, string>>;

/**
 * The order is folder, file, save. All three are plain strings, so two that are swapped still
 * compile.
 */
const pickers = (folder: string, file: string, save: string): DesktopDictionary => ({
  "desktop.dialog.chooseFolder": folder,
  "desktop.dialog.chooseFile": file,
  "desktop.dialog.saveFile": save,
});

/**
 * Exported by itself as well as under `fr` below; both are the same object.
 */
export const desktopDictFr = pickers(
  "Choisir un dossier",
  "Choisir un fichier",
  "Enregistrer le fichier",
);

/**
 * `satisfies` checks each entry yet keeps the exact locale names. Annotating the constant as a
 * `Record<string, …>` would widen `DesktopLocale` to `string`.
 */
export const desktopDicts = {
  en: desktopDictEn,
  zh: pickers("选择文件夹", "选择文件", "保存文件"),
  zht: pickers("選擇資料夾", "選擇檔案", "儲存檔案"),
  ko: pickers("폴더 선택", "파일 선택", "파일 저장"),
  de: pickers("Ordner auswählen", "Datei auswählen", "Datei speichern"),
  es: pickers("Elegir una carpeta", "Elegir un archivo", "Guardar archivo"),
  fr: desktopDictFr,
  da: pickers("Vælg en mappe", "Vælg en fil", "Gem fil"),
  ja: pickers("フォルダーを選択", "ファイルを選択", "ファイルを保存"),
  pl: pickers("Wybierz folder", "Wybierz plik", "Zapisz plik"),
  ru: pickers("Выберите папку", "Выберите файл", "Сохранить файл"),
  uk: pickers("Виберіть теку", "Виберіть файл", "Зберегти файл"),
  bs: pickers("Odaberi folder", "Odaberi datoteku", "Sačuvaj datoteku"),
  ar: pickers("اختر مجلدًا", "اختر ملفًا", "حفظ ملف"),
  no: pickers("Velg en mappe", "Velg en fil", "Lagre fil"),
  br: pickers("Escolher uma pasta", "Escolher um arquivo", "Salvar arquivo"),
} satisfies Record<string, DesktopDictionary>;

/**
 * Follows the table, so a language added there becomes a valid locale without a change here.
 */
export type DesktopLocale = keyof typeof desktopDicts;
