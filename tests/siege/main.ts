// npm run siege [seed] [kills]
import { besiege } from './besiege';

const [seed = String(Date.now() % 100_000), kills = '60'] = process.argv.slice(2);
console.log(`Seed ${seed}: ${kills} kills`);
const lost = await besiege({
  seed: Number(seed),
  kills: Number(kills),
  onAttack: (attack, losses) => {
    if (losses.length > 0) console.log(`Attack ${attack}:\n  ${losses.join('\n  ')}`);
    else if (attack % 10 === 0) console.log(`${attack} attacks survived`);
  },
});
console.log(
  lost.length === 0
    ? 'Nothing was lost.'
    : `${lost.length} losses. Repeat them: npm run siege ${seed} ${kills}`,
);
process.exit(lost.length === 0 ? 0 : 1);
