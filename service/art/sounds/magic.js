const higher = 0; // semitones
const pitch = (note) => Tone.Frequency(note).transpose(higher).toNote();

const room = new Tone.Reverb({ decay: 3, wet: 0.5 }).toDestination();
await room.ready;
const sparkle = new Tone.PolySynth(Tone.FMSynth, {
  harmonicity: 3,
  modulationIndex: 4,
  envelope: { attack: 0.005, decay: 0.5, sustain: 0, release: 0.6 },
}).connect(room);
sparkle.volume.value = 2;

const start = Tone.now() + 0.05;
for (const [index, note] of ['D5', 'F#5', 'A5', 'C#6', 'E6', 'A6', 'C#7', 'E7'].entries()) {
  sparkle.triggerAttackRelease(pitch(note), 0.28, start + index * 0.075);
}

await new Promise((resolve) => setTimeout(resolve, 3000));
for (const part of [sparkle, room]) part.dispose();
