import { runProgram } from "./programs";

/** Runs a fixed script that finds `input` as `$request` and answers with one JSON text. */
export async function runPowerShell(script: string, input: unknown): Promise<unknown> {
  const whole = `
$ErrorActionPreference = 'Stop'
[Console]::InputEncoding = [Console]::OutputEncoding = New-Object System.Text.UTF8Encoding $false
$request = [Console]::In.ReadToEnd() | ConvertFrom-Json
${script}`;
  const encoded = Buffer.from(whole, "utf16le").toString("base64");
  const args = ["-NoProfile", "-NonInteractive", "-STA", "-EncodedCommand", encoded];
  const { code, output } = await runProgram("powershell.exe", args, {
    input: JSON.stringify(input),
  });
  return code === 0 && output.trim() !== "" ? JSON.parse(output) : null;
}
