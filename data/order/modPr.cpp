/*
 * Turns a product relation into a material whose quantity and target are equal, and a material
 * into one row of cells separated by tabs.
 */
#include "data/order/modPr.h"

#include "data/record/movementCells.h"

modIO::Material modPr::materialOf(const Prpr &relation) {
    modIO::Material material;
    material.IO = relation.IO;
    material.Qt = material.Target = relation.Qt;
    material.Id_Prod = relation.Id_Prod2;
    material.Confirm = relation.Confirm;
    material.Produce = relation.Produce;
    return material;
}

QString modPr::BuildRelationRow(const modIO::Material &relation) {
    return movementCells::make(relation).join(u'\t');
}
