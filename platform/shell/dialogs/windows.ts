/*
 * Shows pickers and messages on Windows through Windows Forms, in scripts that PowerShell runs.
 * Each script reads its values from $request and prints JSON, which comes back here as a list of
 * paths or a boolean. The picker's window has a topmost owner, so that it doesn't open behind
 * others.
 */
import { runPowerShell } from "../powershell";
import type { DialogProgram } from "./requests";

/** Reads its request as JSON from the input, so that no text of ours is ever part of a script. */
const pickScript = `
Add-Type -AssemblyName System.Windows.Forms
$owner = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }
$chosen = @()
if ($request.kind -eq 'folders') {
  $dialog = New-Object System.Windows.Forms.FolderBrowserDialog
  $dialog.Description = $request.title
  if ($request.defaultPath) { $dialog.SelectedPath = $request.defaultPath }
  if ($dialog.ShowDialog($owner) -eq 'OK') { $chosen = @($dialog.SelectedPath) }
} else {
  if ($request.kind -eq 'save') {
    $dialog = New-Object System.Windows.Forms.SaveFileDialog
  } else {
    $dialog = New-Object System.Windows.Forms.OpenFileDialog
    $dialog.Multiselect = [bool]$request.multiple
  }
  $dialog.Title = $request.title
  if ($request.defaultPath) {
    if (Test-Path -LiteralPath $request.defaultPath -PathType Container) {
      $dialog.InitialDirectory = $request.defaultPath
    } else {
      $dialog.InitialDirectory = [IO.Path]::GetDirectoryName($request.defaultPath)
      $dialog.FileName = [IO.Path]::GetFileName($request.defaultPath)
      $dialog.DefaultExt = [IO.Path]::GetExtension($request.defaultPath)
    }
  }
  if ($request.extensions) {
    $dialog.Filter = 'Fichiers|' + (($request.extensions | ForEach-Object { '*.' + $_ }) -join ';')
  }
  if ($dialog.ShowDialog($owner) -eq 'OK') { $chosen = @($dialog.FileNames) }
}
ConvertTo-Json -Compress -InputObject @($chosen)
`;

/** The system's message box has fixed buttons: the texts of ours are named in the question. */
const askScript = `
Add-Type -AssemblyName System.Windows.Forms
$kind = if ($request.buttons.Count -gt 1) { 'OKCancel' } else { 'OK' }
$answer = [System.Windows.Forms.MessageBox]::Show($request.text, 'Tolvo', $kind)
ConvertTo-Json -InputObject ($answer -eq 'OK')
`;

export const windowsDialogs: DialogProgram = {
  // A cancelled dialog leaves the list empty. The script wraps its result in @() and passes it by
  // -InputObject, so that a single path still arrives as a list of one.
  pick: async (request) => ((await runPowerShell(pickScript, request)) as string[] | null) ?? [],
  async ask({ message, detail, buttons }) {
    // Tells the user what OK stands for: with the buttons Supprimer and Annuler the text ends in
    // "OK : Supprimer". A single button needs no such line.
    const choice = buttons.length > 1 ? `OK\u00a0: ${buttons[0]}` : undefined;
    const text = [message, detail, choice].filter(Boolean).join("\n\n");
    const accepted = await runPowerShell(askScript, { text, buttons });
    // The box only tells OK from the rest, so the result is the first index or the last: of three
    // buttons, 0 or 2. With one button both are 0.
    return accepted === true ? 0 : buttons.length - 1;
  },
};
