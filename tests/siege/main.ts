// npm run siege [seed] [kills]
import { besiege } from './besiege';
import { BESIEGED_PROVIDERS } from './startSurroundings';

const [seed = String(Date.now() % 100_000), kills = '40'] = process.argv.slice(2);
let losses = 0;
for (const provider of BESIEGED_PROVIDERS) {
  console.log(`${provider}, seed ${seed}: ${kills} kills`);
  const lost = await besiege({
    seed: Number(seed),
    provider,
    kills: Number(kills),
    onAttack: (attack, lostNow) => {
      if (lostNow.length > 0) console.log(`Attack ${attack}:\n  ${lostNow.join('\n  ')}`);
      else if (attack % 10 === 0) console.log(`${attack} attacks survived`);
    },
  });
  losses += lost.length;
}
console.log(
  losses === 0 ? 'Nothing was lost.' : `${losses} losses. Repeat them: npm run siege ${seed} ${kills}`,
);
process.exit(losses === 0 ? 0 : 1);
