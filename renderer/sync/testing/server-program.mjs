/** The built server as a program of its own, so that a test can kill it. */
const [entry = "", port, origin] = process.argv.slice(2);
const { Server } = await import(entry);
await Server.listen({
  port: Number(port),
  hostname: "127.0.0.1",
  username: "ferrolin",
  password: "secret",
  cors: [origin],
});
process.stdout.write("ready\n");
