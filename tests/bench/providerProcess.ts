// A provider in a process of its own: its port, then the number of its channels.
import { startProviderServer } from '../provider/startProviderServer';

const [port, channels] = process.argv.slice(2).map(Number);
const { origin } = await startProviderServer({ port, size: { channels, movies: 0, series: 0 } });
console.log(`The stand-in provider runs at ${origin}.`);
