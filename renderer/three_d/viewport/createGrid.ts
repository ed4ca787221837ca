import { BufferGeometry, Color, Float32BufferAttribute, LineBasicMaterial, LineSegments } from 'three';

/** 12 units square. Cell by cell: some drivers drop a whole line that begins behind the camera. */
export function createGrid(): LineSegments {
  const [half, cells] = [6, 24];
  const at = (index: number) => (index / cells) * 2 * half - half;
  const [points, colours]: [number[], number[]] = [[], []];
  for (let line = 0; line <= cells; line += 1) {
    const colour = new Color(line === cells / 2 ? 0x6c5cff : 0x2c2740).toArray();
    for (let cell = 0; cell < cells; cell += 1) {
      points.push(at(cell), 0, at(line), at(cell + 1), 0, at(line), at(line), 0, at(cell), at(line), 0, at(cell + 1));
      colours.push(...colour, ...colour, ...colour, ...colour);
    }
  }
  const geometry = new BufferGeometry();
  geometry.setAttribute('position', new Float32BufferAttribute(points, 3));
  geometry.setAttribute('color', new Float32BufferAttribute(colours, 3));
  return new LineSegments(geometry, new LineBasicMaterial({ vertexColors: true, toneMapped: false }));
}
