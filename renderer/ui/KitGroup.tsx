/*
 * A titled card that groups related samples on the kit page; the class name goes to the card.
 */
import type { ReactNode } from 'react';
import { Card, CardBody } from './Card';

export function KitGroup({ title, className, children }: { title: string; className?: string; children: ReactNode }) {
  return (
    <Card className={className}>
      <CardBody>
        <p className="mb-3.5 text-label font-semibold text-subtle">{title}</p>
        {children}
      </CardBody>
    </Card>
  );
}
